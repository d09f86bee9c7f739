import { readFileSync } from "node:fs";
import { homedir } from "node:os";
import { join } from "node:path";
import { type CastProtocol, castProtocols } from "../src/shared/cast_protocols.ts";
import { jsonObjectOrNone } from "../src/shared/json/json_in_text.ts";
import { isJsonObject, type JsonObject } from "../src/shared/json/ordered_json.ts";
import { errorText } from "../src/shared/log.ts";

const addresses = [
  "tmdbApiUrl",
  "tmdbImageUrl",
  "tmdbSiteUrl",
  "wikidataUrl",
  "translationUrl",
  "videoSiteUrl",
  "videoPictureUrl",
  "storeUrl",
  "filmaffinityUrl",
  "imdbUrl",
  "engineUrl",
  "updateUrl",
] as const;
const texts = [
  "tmdbApiKey",
  "enginePublicKey",
  "updatePublicKey",
  "listenAddress",
  "browserPath",
  "downloadFolder",
  "pushKey",
] as const;
const others = [
  "extraTorrentSiteIds",
  "castProtocols",
  "deviceKind",
  "pushPort",
  "updatesAllowed",
  "torrentPeers",
  "ads",
] as const;

type AddressName = (typeof addresses)[number];
type TextName = (typeof texts)[number];

/** Empty texts are not set. */
export type Settings = Readonly<Record<AddressName | TextName, string>> & {
  /** Sites whose results are torrents, beside those that the engine names. */
  readonly extraTorrentSiteIds: readonly string[];
  /** The kinds of receivers that films can be sent to. */
  readonly castProtocols: readonly CastProtocol[];
  readonly deviceKind: "phone" | "tv";
  /** 0: no push messages. */
  readonly pushPort: number;
  /** "thisMachine": torrents ask nobody elsewhere. */
  readonly torrentPeers: "anywhere" | "thisMachine";
  /** Whether the application may install updates of itself. */
  readonly updatesAllowed: boolean;
  /** Applications and ad units of the owner's own ad service; null for none. */
  readonly ads: JsonObject | null;
};

export type SettingName = keyof Settings;

type Source = Readonly<Record<string, unknown>>;

const defaults: Source = {
  tmdbApiUrl: "https://api.themoviedb.org/3",
  tmdbImageUrl: "https://image.tmdb.org",
  tmdbSiteUrl: "https://www.themoviedb.org",
  wikidataUrl: "https://www.wikidata.org",
  filmaffinityUrl: "https://www.filmaffinity.com",
  imdbUrl: "https://www.imdb.com",
  translationUrl: "https://translate.googleapis.com",
  videoSiteUrl: "https://www.youtube.com",
  videoPictureUrl: "https://i.ytimg.com",
  storeUrl: "https://play.google.com",
  listenAddress: "127.0.0.1",
};

/**
 * What the sample world stands in for, each with the settings that, once given, show that the real one is meant. Its
 * titles have numbers that other films have elsewhere, so their data come with its script, and go with it.
 */
const standIns: Readonly<Record<string, readonly SettingName[]>> = {
  tmdbApiUrl: ["engineUrl", "tmdbApiUrl"],
  tmdbApiKey: ["engineUrl", "tmdbApiUrl"],
  tmdbImageUrl: ["engineUrl", "tmdbApiUrl", "tmdbImageUrl"],
  tmdbSiteUrl: ["engineUrl", "tmdbApiUrl", "tmdbSiteUrl"],
  wikidataUrl: ["engineUrl", "tmdbApiUrl", "wikidataUrl"],
  filmaffinityUrl: ["engineUrl", "tmdbApiUrl", "filmaffinityUrl"],
  imdbUrl: ["engineUrl", "tmdbApiUrl", "imdbUrl"],
  videoSiteUrl: ["engineUrl", "tmdbApiUrl", "videoSiteUrl"],
  videoPictureUrl: ["engineUrl", "tmdbApiUrl", "videoSiteUrl", "videoPictureUrl"],
  engineUrl: ["engineUrl"],
  enginePublicKey: ["engineUrl"],
  // It knows little more than the sample's own subtitles.
  translationUrl: ["engineUrl", "translationUrl"],
  torrentPeers: ["engineUrl", "torrentPeers"],
  ads: ["engineUrl", "ads"],
  updateUrl: ["updateUrl"],
  updatePublicKey: ["updateUrl"],
};

/** `tmdbApiUrl` is `LUMORA_TMDB_API_URL`. */
export function environmentName(name: string): string {
  return `LUMORA_${name.replace(/[A-Z]/g, (letter) => `_${letter}`).toUpperCase()}`;
}

/** The first source that has a usable value for a setting gives it. */
export function readSettings(...sources: readonly Source[]): Settings {
  const find = <T>(name: SettingName, read: (value: unknown) => T | null, otherwise: T): T => {
    for (const source of [...sources, defaults]) {
      const value = read(source[name]);
      if (value !== null) return value;
    }
    return otherwise;
  };
  const settings: Record<string, unknown> = {
    extraTorrentSiteIds: find("extraTorrentSiteIds", readList, []),
    castProtocols: find("castProtocols", readProtocols, ["googleCast", "airPlay"]),
    deviceKind: find("deviceKind", (value) => (value === "tv" || value === "phone" ? value : null), "phone"),
    torrentPeers: find("torrentPeers", readPeers, "anywhere"),
    pushPort: find("pushPort", readPort, 0),
    updatesAllowed: find("updatesAllowed", readFlag, true),
    ads: find("ads", jsonObjectOrNone, null),
  };
  for (const name of addresses) settings[name] = find(name, readAddress, "");
  for (const name of texts) settings[name] = find(name, readText, "");
  // It answers nobody without a key.
  if (settings.tmdbApiUrl === defaults.tmdbApiUrl && !settings.tmdbApiKey) settings.tmdbApiUrl = "";
  return settings as Settings;
}

/** The names that the sample world has to give, since none of the sources names the real service. */
export function standInNames(...sources: readonly Source[]): string[] {
  const isGiven = (name: SettingName) =>
    sources.some(({ [name]: value }) => readText(value) !== null || isJsonObject(value));
  return Object.keys(standIns).filter((name) => !standIns[name]!.some(isGiven));
}

/** With the sample world where it stands in: its own keys go there, and never the user's. */
export function settingsBesideSample(sample: Source, ...sources: readonly Source[]): Settings {
  const given = standInNames(...sources).map((name) => [name, sample[name]]);
  return readSettings(Object.fromEntries(given), ...sources);
}

const openSettings = [...addresses, "extraTorrentSiteIds", "castProtocols", "deviceKind"] as const;

/** What the page may know: where services are, and never a key. */
export function settingsForPage(settings: Settings): Pick<Settings, (typeof openSettings)[number]> {
  const open: Partial<Settings> = Object.fromEntries(openSettings.map((name) => [name, settings[name]]));
  return open as Settings;
}

export function settingsOfEnvironment(environment: NodeJS.ProcessEnv = process.env): Source {
  const names = [...addresses, ...texts, ...others];
  return Object.fromEntries(names.map((name) => [name, environment[environmentName(name)]]));
}

/** A file that isn't there sets nothing; one that can't be read is reported and sets nothing. */
export function settingsOfFile(dataFolder: string, report: (line: string) => void): Source {
  const path = join(dataFolder, "settings.json");
  try {
    const bytes = readFileSync(path);
    // Windows writes a mark before the text, and some of its programs take two bytes for each character.
    const content: unknown = JSON.parse(new TextDecoder(bytes[0] === 0xff ? "utf-16le" : "utf-8").decode(bytes));
    if (isJsonObject(content)) return { ...content };
    report(`${path} holds no JSON object; its settings are not used.`);
  } catch (error) {
    if ((error as NodeJS.ErrnoException).code !== "ENOENT") {
      report(`${path} can't be read; its settings are not used. ${reasonOf(error)}`);
    }
  }
  return {};
}

/** What the system says of faulty JSON may quote it, and there are keys in it. */
function reasonOf(error: unknown): string {
  if (!(error instanceof SyntaxError)) return errorText(error);
  const [place = ""] = / \(line \d+ column \d+\)/.exec(error.message) ?? [];
  return `It isn't valid JSON${place}.`;
}

/** The platform's usual place for an application's data. */
export function defaultDataFolder(environment: NodeJS.ProcessEnv = process.env): string {
  if (process.platform === "win32") {
    return join(environment.LOCALAPPDATA || join(homedir(), "AppData", "Local"), "Lumora");
  }
  if (process.platform === "darwin") return join(homedir(), "Library", "Application Support", "Lumora");
  return join(environment.XDG_DATA_HOME || join(homedir(), ".local", "share"), "lumora");
}

function readText(value: unknown): string | null {
  return typeof value === "string" && value.trim() ? value.trim() : null;
}

/** Without a slash at the end. */
function readAddress(value: unknown): string | null {
  const text = readText(value);
  if (!text || !URL.canParse(text) || !/^https?:/i.test(text)) return null;
  return text.replace(/\/+$/, "");
}

function readPort(value: unknown): number | null {
  const port = typeof value === "string" && value ? Number(value) : value;
  return typeof port === "number" && Number.isInteger(port) && port >= 0 && port < 65536 ? port : null;
}

function readPeers(value: unknown): Settings["torrentPeers"] | null {
  return value === "anywhere" || value === "thisMachine" ? value : null;
}

function readProtocols(value: unknown): readonly CastProtocol[] | null {
  const names = readList(value) ?? [];
  const known = castProtocols.filter((protocol) => names.includes(protocol));
  return known.length > 0 ? known : null;
}

function readFlag(value: unknown): boolean | null {
  return ["true", "false"].includes(String(value)) ? String(value) === "true" : null;
}

/** A list, or a text with commas. */
function readList(value: unknown): readonly string[] | null {
  const entries = typeof value === "string" ? value.split(",") : Array.isArray(value) ? value : null;
  const read = entries?.map(readText).filter((entry) => entry !== null);
  return read?.length ? read : null;
}
