import { isAbsolute } from "node:path";
import { fileURLToPath } from "node:url";
import type { JsonObject } from "../../../src/shared/json/ordered_json.ts";
import { integerOr, textOr, textsOf } from "../../../src/shared/json/value_or_default.ts";
import { webAddress } from "../../../src/shared/web_address.ts";
import { fetchHeadersOfBrowser } from "../../web/browser_profiles.ts";
import { GatewayFailure } from "./gateway_failure.ts";
import type { TrackChoice } from "./hls/master_playlist.ts";

/** What to pass on, as the application tells it. Headers are secret. */
export interface SourceArgs {
  readonly kind: "remote" | "localFile" | "torrentProxy";
  /** Web address, or what the application calls a file. */
  readonly source: string;
  readonly headers: Readonly<Record<string, string>>;
  readonly mimeType: string;
  readonly isHls: boolean;
  /** Sources of the same session share their cookies; "" for none. */
  readonly cookieSession: string;
  /** Already read by the application; null when it is still to be fetched. */
  readonly manifest: { readonly text: string; readonly url: string } | null;
}

export function readSourceArgs(args: JsonObject): SourceArgs {
  const source = textOr(args.source, "");
  const kind = args.sourceKind === "localFile" || args.sourceKind === "torrentProxy" ? args.sourceKind : "remote";
  if (kind !== "localFile" && !webAddress(source)) {
    throw new GatewayFailure("badCommand", "Only http and https addresses can be passed on.");
  }
  const url = textOr(args.preloadedManifestUrl, "");
  const text = textOr(args.preloadedManifest, "");
  return {
    kind,
    source,
    headers: kind === "remote" ? headersFor(args) : textsOf(args.headers),
    mimeType: textOr(args.mimeType, ""),
    isHls: args.isHls === true,
    cookieSession: textOr(args.cookieSession, "").trim(),
    manifest: text.trim() !== "" && webAddress(url) ? { text, url } : null,
  };
}

export function readTrackChoice(args: JsonObject): TrackChoice {
  return {
    audioId: textOr(args.audioTrackId, "") || null,
    subtitleId: textOr(args.hlsSubtitleTrackId, "") || null,
    hidesSubtitles: args.disableHlsSubtitles === true,
  };
}

/** Headers that the source brings along win over those of the browser that it expects. */
export function headersFor(args: JsonObject): Record<string, string> {
  const own = textsOf(args.headers);
  if (args.httpMode === "standard") return own;
  const browser = args.httpMode === "chrome" ? "chrome" : textOr(args.impersonationProfile, "chrome-mobile");
  const named = new Set(Object.keys(own).map((name) => name.toLowerCase()));
  const rest = Object.entries(fetchHeadersOfBrowser(browser)).filter(([name]) => !named.has(name));
  return { ...Object.fromEntries(rest), ...own };
}

export interface FileAccess {
  /** The real path behind one from the page. Refuses what the page may not use. */
  resolvePath(path: string): Promise<string>;
  /** The file behind the number of an open document; null when there is none. */
  pathOfHandle(handle: number): string | null;
}

/** The path of a file that the application may use, by its path, address, or as "fd://" and the number of a document. */
export async function resolveFile(name: string, { resolvePath, pathOfHandle }: FileAccess): Promise<string> {
  const handle = /^fd:\/\/(\d+)(\/|$)/.exec(name)?.[1];
  if (handle !== undefined) {
    const path = pathOfHandle(integerOr(Number(handle), -1));
    if (path === null || !isAbsolute(path)) throw new GatewayFailure("badCommand", "The document is not open.");
    return path;
  }
  return resolvePath(/^file:/i.test(name) ? fileURLToPath(name) : name);
}
