/*
 * Turns the engine's JSON into InfoMedia and back. Two readers share commonParts:
 * infoMediaFromJson takes listed options and throws on wrong kinds, while infoMediaFromExtractor
 * takes the answer for a single link and drops many unusable values instead. infoMediaToJson
 * writes the listing shape, though not every field survives the round trip.
 */
import { dataSourceTypes, videoFormats } from "../../player_kit/sources/source_kinds.ts";
import { textMap, textOrJson } from "../../shared/json/json_in_text.ts";
import { entriesOf, isJsonObject, type JsonObject, objectFromEntries } from "../../shared/json/ordered_json.ts";
import {
  readBool,
  readInteger,
  readText,
  requireMember,
  requireObject,
  requireText,
  requireTextValue,
} from "../../shared/json/read_json.ts";
import { emptyInfoMedia, type InfoMedia } from "./info_media.ts";
import { sourceCachePolicyFromJson, sourceCachePolicyToJson } from "./source_cache_policy.ts";

/** The picture of an option that brings none. */
export const defaultOptionImageUrl = "/assets/images/logo_v2.png";

/**
 * A missing key and an explicit null both give null; anything else must be an object, or
 * requireObject throws.
 */
function mapOrNull<T>(object: JsonObject, key: string, read: (map: JsonObject) => T): T | null {
  const value = object[key] ?? null;
  return value === null ? null : read(requireObject(value, key));
}

/**
 * An unknown name fails the option here, whereas the extractor's reader turns one into null.
 */
function memberOrNull<T extends string>(members: readonly T[], object: JsonObject, key: string): T | null {
  return (object[key] ?? null) === null ? null : requireMember(members, object[key], key);
}

function listOrNull(object: JsonObject, key: string): readonly unknown[] | null {
  const value = object[key] ?? null;
  if (value !== null && !Array.isArray(value)) throw new TypeError(`"${key}" is no list`);
  return value;
}

function languageList(value: unknown): readonly string[] | null {
  // No list gives null, but a list without usable entries gives an empty one. For example [" es ",
  // "", 3] becomes ["es"].
  if (!Array.isArray(value)) return null;
  return value
    .filter((item) => typeof item === "string")
    .map((item) => item.trim())
    .filter(Boolean);
}

function wholeNumbers(map: JsonObject): ReadonlyMap<string, number> {
  return new Map(
    entriesOf(map).map(([key, value]) => {
      // Fractions, text and numbers beyond the exact range of a double fail the whole option;
      // truncatedNumbers is the lenient counterpart.
      if (!Number.isSafeInteger(value)) throw new TypeError(`"${key}" is no whole number`);
      return [key, value as number];
    }),
  );
}

/** What both shapes give in the same way. */
function commonParts(object: JsonObject) {
  // A drm value that is no object counts as absent. Licence address and headers are then judged
  // separately, so one can be present without the other.
  const drm = isJsonObject(object.drm) ? object.drm : null;
  // Not everything here is lenient: subtitles that are no list throw, even in an extractor's
  // answer. The memory key is never taken from the engine.
  return {
    videoExtension: readText(object, "videoExtension"),
    isCast: readBool(object, "isCast"),
    isCaducable: readBool(object, "isCaducable"),
    isDownladable: readBool(object, "isDownladable"),
    subtitles: listOrNull(object, "subtitles"),
    drmLicenseUrl: drm && typeof drm.licenseUrl === "string" ? drm.licenseUrl : null,
    drmHeaders: drm && isJsonObject(drm.headers) ? textMap(drm.headers, textOrJson) : null,
    renewal: sourceCachePolicyFromJson(object.renewal),
    preferredAudioLanguages: languageList(object.preferredAudioLanguages),
    rememberAudio: readBool(object, "rememberAudio"),
    embeddedSubtitles: readBool(object, "embeddedSubtitles"),
    memoryKey: null,
  };
}

/** The shape in which the engine lists the options of a title. Fails on a missing "urlOpt" and on any wrong kind. */
export function infoMediaFromJson(value: unknown): InfoMedia {
  const option = requireObject(value, "option");
  const common = commonParts(option);
  const textOrEmpty = (key: string) => readText(option, key) ?? "";
  // The common parts come first because the DRM fields at the end replace them: the nested "drm"
  // object wins, and the flat keys fill in only what it lacks. The flat keys matter, since
  // infoMediaToJson writes DRM that way.
  return {
    ...common,
    provId: textOrEmpty("provId"),
    url: readText(option, "url"),
    urlOpt: requireText(option, "urlOpt"),
    title: textOrEmpty("title"),
    label: textOrEmpty("label"),
    subtitle: textOrEmpty("subtitle"),
    nameExtractor: readText(option, "nameExtractor"),
    image: readText(option, "image") ?? defaultOptionImageUrl,
    isLive: readBool(option, "isLive") ?? false,
    headers: mapOrNull(option, "headers", (map) => textMap(map, requireTextValue)),
    buffer: mapOrNull(option, "buffer", wholeNumbers),
    idImdb: readText(option, "idImdb"),
    idTmdb: readInteger(option, "idTmdb"),
    videoFormat: memberOrNull(videoFormats, option, "videoFormat"),
    sourceType: memberOrNull(dataSourceTypes, option, "sourceType"),
    skipSsl: readBool(option, "skipSsl") ?? true,
    castHttpMode: readText(option, "castHttpMode"),
    castCookieSession: readText(option, "castCookieSession"),
    castProxy: readBool(option, "castProxy"),
    webViewModelArgs: mapOrNull(option, "webViewModelArgs", (map) => map),
    drmLicenseUrl: common.drmLicenseUrl ?? readText(option, "drmLicenseUrl"),
    drmHeaders: common.drmHeaders ?? (isJsonObject(option.drmHeaders) ? textMap(option.drmHeaders, textOrJson) : null),
  };
}

/** The shape in which the engine answers for one link. Null when it holds nothing to play. */
export function infoMediaFromExtractor(
  result: unknown,
  urlOpt: string,
  image: string | null,
  title: string | null,
): InfoMedia | null {
  if (!isJsonObject(result)) return null;
  // "file" is either one address or a map of them. The map's values are tried in the order of the
  // text, so the engine's order decides which quality is taken, not the size of the key.
  const files = isJsonObject(result.file) ? entriesOf(result.file).map(([, file]) => file) : [result.file];
  const url = files.find((file) => typeof file === "string" && file !== "") as string | undefined;
  if (url === undefined) return null;
  const nameExtractor = readText(result, "nameExtractor");
  // Later spreads win: the empty option supplies fields that this shape doesn't carry, such as
  // idImdb and isLive, and the shared parts then cover theirs. The caller's title and image come
  // before the engine's, and the link itself is the last resort for a title.
  return {
    ...emptyInfoMedia,
    ...commonParts(result),
    provId: "extractor",
    url,
    urlOpt,
    title: title ?? readText(result, "title") ?? nameExtractor ?? urlOpt,
    image: image ?? defaultOptionImageUrl,
    label: nameExtractor ?? "extractor",
    nameExtractor,
    headers: isJsonObject(result.headers) ? textMap(result.headers, textOrJson) : null,
    buffer: isJsonObject(result.buffer) ? truncatedNumbers(result.buffer) : null,
    videoFormat: videoFormats.find((format) => format === result.videoFormat) ?? null,
    sourceType: dataSourceTypes.find((type) => type === result.sourceType) ?? null,
    webViewModelArgs: isJsonObject(result.webViewModelArgs) ? result.webViewModelArgs : null,
  };
}

function truncatedNumbers(map: JsonObject): ReadonlyMap<string, number> {
  // Entries that are no numbers are left out and the rest lose their fraction, so {"a": 2.7, "b":
  // "x"} becomes a = 2. Truncation goes towards zero: -2.7 gives -2.
  const numbers = entriesOf(map).filter((entry): entry is [string, number] => typeof entry[1] === "number");
  return new Map(numbers.map(([key, value]) => [key, Math.trunc(value)]));
}

/** As the engine takes an option back. */
export function infoMediaToJson(option: InfoMedia): JsonObject {
  // Null stays null rather than becoming an empty object, so "none given" survives the way back.
  const object = (map: ReadonlyMap<string, unknown> | null) => map && objectFromEntries(map);
  // isLive and memoryKey are not sent. The web view's arguments go out as "webViewModel", a key
  // that infoMediaFromJson doesn't read, and "renewal" is left out entirely when there is none,
  // while other empty fields are sent as null.
  return {
    provId: option.provId,
    url: option.url,
    urlOpt: option.urlOpt,
    title: option.title,
    subtitle: option.subtitle,
    label: option.label,
    nameExtractor: option.nameExtractor,
    image: option.image,
    headers: object(option.headers),
    buffer: object(option.buffer),
    subtitles: option.subtitles,
    isCaducable: option.isCaducable,
    isCast: option.isCast,
    isDownladable: option.isDownladable,
    idImdb: option.idImdb,
    idTmdb: option.idTmdb,
    videoFormat: option.videoFormat,
    videoExtension: option.videoExtension,
    sourceType: option.sourceType,
    webViewModel: option.webViewModelArgs,
    skipSsl: option.skipSsl,
    castHttpMode: option.castHttpMode,
    castCookieSession: option.castCookieSession,
    castProxy: option.castProxy,
    drmLicenseUrl: option.drmLicenseUrl,
    drmHeaders: object(option.drmHeaders),
    ...(option.renewal && { renewal: sourceCachePolicyToJson(option.renewal) }),
    preferredAudioLanguages: option.preferredAudioLanguages,
    rememberAudio: option.rememberAudio,
    embeddedSubtitles: option.embeddedSubtitles,
  };
}
