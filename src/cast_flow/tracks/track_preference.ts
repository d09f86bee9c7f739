/*
 * Keeps the last audio and subtitle choice as JSON in the persistent store, and decides whether a
 * track is the one that was chosen. The first load reads and decodes the stored text, later loads
 * share that promise, and a save replaces it. Comparison works on normalised names, so case,
 * spacing and regional language variants don't matter.
 */
import { find } from "../../services/registry.ts";
import { isJsonObject, parseJsonOrNull } from "../../shared/json/ordered_json.ts";

/** What was chosen last, for the next episode. */
export interface CastTrackPreference {
  readonly audioLabel: string | null;
  readonly audioLanguage: string | null;
  /** What the receiver plays by itself. */
  readonly automaticAudio: boolean;
  readonly subtitleLabel: string | null;
  readonly subtitleLanguage: string | null;
  readonly subtitlesDisabled: boolean;
}

const key = "castTrackPreferenceV1";

/** Keeps the preference in the store, and at hand once it was read. */
export class TrackPreferences {
  /**
   * The promise is kept rather than its value, so loads that overlap share one read; a resolved
   * null also counts as read.
   */
  #read: Promise<CastTrackPreference | null> | null = null;

  loadCastTrackPreference(): Promise<CastTrackPreference | null> {
    this.#read ??= find("persistentBox").get(key).then(decodePreference);
    return this.#read;
  }

  /** Null forgets it. */
  saveCastTrackPreference(preference: CastTrackPreference | null): void {
    // Set before the write, which isn't awaited, so a load right after a save already gets the new
    // choice.
    this.#read = Promise.resolve(preference);
    void find("persistentBox").set(key, preference && encodePreference(preference));
  }
}

function encodePreference(preference: CastTrackPreference): string {
  return JSON.stringify({
    audioLabel: textOrNull(preference.audioLabel),
    audioLanguage: textOrNull(preference.audioLanguage),
    automaticAudio: preference.automaticAudio,
    subtitleLabel: textOrNull(preference.subtitleLabel),
    subtitleLanguage: textOrNull(preference.subtitleLanguage),
    subtitlesDisabled: preference.subtitlesDisabled,
  });
}

/**
 * Anything but a JSON object counts as no preference. Missing flags fall to automatic audio and to
 * subtitles that aren't disabled.
 */
function decodePreference(stored: unknown): CastTrackPreference | null {
  const value = typeof stored === "string" ? parseJsonOrNull(stored) : null;
  if (!isJsonObject(value)) return null;
  return {
    audioLabel: textOrNull(value.audioLabel),
    audioLanguage: textOrNull(value.audioLanguage),
    automaticAudio: value.automaticAudio !== false,
    subtitleLabel: textOrNull(value.subtitleLabel),
    subtitleLanguage: textOrNull(value.subtitleLanguage),
    subtitlesDisabled: value.subtitlesDisabled === true,
  };
}

function textOrNull(value: unknown): string | null {
  return typeof value === "string" ? value.trim() || null : null;
}

export interface NamedTrack {
  readonly label: string | null;
  readonly language: string | null;
}

/** The same name, in the same language as far as both are known. */
export function trackMatchesPreference(track: NamedTrack, preferred: NamedTrack): boolean {
  const label = normaliseTrackLabel(preferred.label);
  // A blank name matches nothing, not even another blank one.
  if (label === "" || label !== normaliseTrackLabel(track.label)) return false;
  const [language, wanted] = [preferenceLanguageKey(track.language), preferenceLanguageKey(preferred.language)];
  // An unknown language on either side doesn't rule out a match: "es" fits "es-MX" and null, but
  // not "pt".
  return language === null || wanted === null || language === wanted;
}

function normaliseTrackLabel(label: string | null): string {
  return (label ?? "").trim().toLowerCase().replace(/\s+/g, " ");
}

/** "pt" for pt-BR and pt_br; null when unknown. */
function preferenceLanguageKey(language: string | null): string | null {
  // `split` gives at least one part, even for an empty text, hence the `!`.
  const code = normaliseTrackLabel(language).split(/[-_]/)[0]!;
  return code === "" || code === "und" ? null : code;
}
