/*
 * Rates an offered subtitle against the viewer's last choice, using only its label and language
 * tag. An unwanted forced track is ruled out first, then an equal name is looked for, and only
 * after that are languages compared. The language is read once from the tag and once from the
 * words of the label, and the two answers are merged into one. The word tables are constants, so
 * equal input gives an equal score.
 */
import type { LastSubtitleChoice } from "../memory/last_subtitle_choice.ts";
import { foldForMatch, labelForMatch } from "../sources/episode_names.ts";

export interface LanguageVariant {
  readonly code: string;
  readonly variant: "latino" | "castellano" | null;
}

const words = (text: string) => text.split(" ");
const forcedWords = words("forced forzado forzados forzada forzadas");
const latinWords = words("latino latina latin latinoamerica latinoamericano latam lat 419 mexico");
const spainWords = words("castellano espana spain castilian");
/** The first entry with a word of the label counts. */
const languages = [
  { code: "es", tags: words("es spa esp"), labels: words("spa esp espanol spanish") },
  { code: "en", tags: words("en eng"), labels: words("eng english ingles") },
  { code: "pt", tags: words("pt por"), labels: words("por portugues portuguese brasil brazilian") },
  { code: "fr", tags: words("fr fra fre"), labels: words("fre fra french frances francais") },
  { code: "it", tags: words("it ita"), labels: words("ita italian italiano") },
  { code: "de", tags: words("de deu ger"), labels: words("ger deu german aleman deutsch") },
  { code: "ja", tags: words("ja jpn"), labels: words("jpn japanese japones") },
  { code: "ko", tags: words("ko kor"), labels: words("kor korean coreano") },
  { code: "zh", tags: words("zh zho chi"), labels: words("chi chinese chino") },
  { code: "ru", tags: words("ru rus"), labels: words("rus russian ruso") },
  { code: "tr", tags: words("tr tur"), labels: words("tur turkish turco") },
  { code: "ar", tags: words("ar ara"), labels: words("ara arabic arabe") },
];
const latinRegions = words("419 mx ar co cl pe ve us la lat");

function isForcedLabel(label: string): boolean {
  return words(foldForMatch(label)).some((word) => forcedWords.includes(word));
}

/** The tag decides; the label adds the kind of Spanish that a tag leaves open. */
function languageVariant(language: string | null, label: string): LanguageVariant | null {
  const [ofTag, ofLabel] = [variantOfTag(language), variantOfLabel(label)];
  // Tag "spa" with label "Latino" agrees on "es" and leaves the kind open, so the label's "latino"
  // is taken; tag "eng" with that label stays English.
  const isOpen = ofTag !== null && ofTag.variant === null && ofTag.code === ofLabel?.code;
  return ofTag === null || isOpen ? ofLabel : ofTag;
}

/** How well a subtitle answers the last choice; 0: not at all. */
export function subtitleChoiceScore(last: LastSubtitleChoice, label: string, language: string | null): number {
  const [wasForced, isForced] = [isForcedLabel(last.label), isForcedLabel(label)];
  // Comes before names are compared, so that no likeness brings up a forced track after a normal
  // one.
  if (isForced && !wasForced) return 0;
  const lastName = labelForMatch(last.label);
  // Two labels that both come out empty say nothing; without the first test they would score 100.
  if (lastName !== "" && lastName === labelForMatch(label)) return 100;
  const [wanted, offered] = [languageVariant(last.language, last.label), languageVariant(language, label)];
  if (!wanted || !offered || wanted.code !== offered.code) return 0;
  const score = wanted.variant === null || offered.variant === null ? 40 : wanted.variant === offered.variant ? 60 : 20;
  // Taking off 10 leaves 50, 30 or 10, never 0: a normal track can still answer a forced choice,
  // but ranks behind a forced one that is otherwise equal.
  return wasForced && !isForced ? score - 10 : score;
}

function variantOfTag(language: string | null): LanguageVariant | null {
  // "es_MX" splits into "es" and "mx", which gives "latino"; null becomes "", which is in no list
  // of tags.
  const [first = "", region = ""] = (language ?? "").trim().toLowerCase().replaceAll("_", "-").split("-");
  const code = languages.find(({ tags }) => tags.includes(first))?.code;
  if (!code) return null;
  const variant = latinRegions.includes(region) ? "latino" : region === "es" ? "castellano" : null;
  return { code, variant: code === "es" ? variant : null };
}

export function variantOfLabel(label: string): LanguageVariant | null {
  const used = new Set(words(foldForMatch(label)));
  const isUsed = (word: string) => used.has(word);
  // Regional words go first: "spanish latino" would otherwise stop at plain Spanish, with its
  // variant left open.
  if (latinWords.some(isUsed)) return { code: "es", variant: "latino" };
  if (spainWords.some(isUsed)) return { code: "es", variant: "castellano" };
  const language = languages.find(({ labels }) => labels.some(isUsed));
  return language ? { code: language.code, variant: null } : null;
}
