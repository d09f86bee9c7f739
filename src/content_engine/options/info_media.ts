import type { TarvixDataSourceType, TarvixVideoFormat } from "../../player_kit/sources/source_kinds.ts";
import type { JsonObject } from "../../shared/json/ordered_json.ts";
import type { SourceCachePolicy } from "./source_cache_policy.ts";

/** One way to play a title: a link to a video, or a page from which one is obtained. */
export interface InfoMedia {
  /** The site that offered it; "extractor" and "open_content" for those that no site offered. */
  readonly provId: string;
  /** What to play; null or blank while it still has to be resolved. */
  readonly url: string | null;
  /** The link that the provider gave; resolving starts from it. */
  readonly urlOpt: string;
  readonly title: string;
  readonly subtitle: string;
  readonly image: string;
  /** Name of the server, quality. */
  readonly label: string;
  readonly nameExtractor: string | null;
  /** Maps with "label", "file", "isDefault" and perhaps "language". */
  readonly subtitles: readonly unknown[] | null;
  readonly isLive: boolean | null;
  /** Carried along; certificates are always verified. */
  readonly skipSsl: boolean;
  readonly castHttpMode: string | null;
  readonly castCookieSession: string | null;
  /** Whether a cast goes through this device; null lets the cast decide. */
  readonly castProxy: boolean | null;
  /** Secret: never log them. */
  readonly headers: ReadonlyMap<string, string> | null;
  readonly buffer: ReadonlyMap<string, number> | null;
  readonly isCast: boolean | null;
  /** The resolved link expires soon. */
  readonly isCaducable: boolean | null;
  readonly isDownladable: boolean | null;
  readonly idImdb: string | null;
  readonly idTmdb: number | null;
  readonly sourceType: TarvixDataSourceType | null;
  readonly videoFormat: TarvixVideoFormat | null;
  readonly videoExtension: string | null;
  /** Such an option can only be opened in the in-app browser. */
  readonly webViewModelArgs: JsonObject | null;
  readonly drmLicenseUrl: string | null;
  readonly drmHeaders: ReadonlyMap<string, string> | null;
  readonly renewal: SourceCachePolicy | null;
  readonly preferredAudioLanguages: readonly string[] | null;
  readonly rememberAudio: boolean | null;
  readonly embeddedSubtitles: boolean | null;
  /** What is remembered of it stands under this name; null: under its address. */
  readonly memoryKey: string | null;
}

export const emptyInfoMedia: InfoMedia = {
  provId: "",
  url: null,
  urlOpt: "",
  title: "",
  subtitle: "",
  image: "",
  label: "",
  nameExtractor: null,
  subtitles: null,
  isLive: null,
  skipSsl: true,
  castHttpMode: null,
  castCookieSession: null,
  castProxy: null,
  headers: null,
  buffer: null,
  isCast: null,
  isCaducable: null,
  isDownladable: null,
  idImdb: null,
  idTmdb: null,
  sourceType: null,
  videoFormat: null,
  videoExtension: null,
  webViewModelArgs: null,
  drmLicenseUrl: null,
  drmHeaders: null,
  renewal: null,
  preferredAudioLanguages: null,
  rememberAudio: null,
  embeddedSubtitles: null,
  memoryKey: null,
};
