import { isOpen, isSameLanguage, languageOfFileName, languageTag, splitLabel } from "../languages/read_language.ts";
import { isSubtitleFileName } from "./files/subtitle_file_names.ts";

/** Of a sound or subtitle, as exactly as its tag and its name tell together; null when neither does. The name may be that of a file. */
export function languageOfTrack(tag: string | null, name: string | null): string | null {
  const known = languageTag(tag);
  const isFile = isSubtitleFileName(name ?? "");
  const named = isFile ? languageOfFileName(name!) : splitLabel(name ?? "", known).language;
  return known === null || (named && isOpen(known) && isSameLanguage(known, named)) ? named : known;
}
