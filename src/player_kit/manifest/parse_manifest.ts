import { isHls } from "../../shared/hls/hls_lines.ts";
import type { ManifestData } from "../sources/film_tracks.ts";
import { type ManifestRequests, parseHlsManifest } from "./hls_manifest.ts";

/** By what the text is, whatever its address says. Empty lists when it is no manifest. */
export async function parseManifest(text: string, address: string, requests: ManifestRequests): Promise<ManifestData> {
  if (isHls(text)) return parseHlsManifest(text, address, requests);
  if (!text.trimStart().startsWith("<")) return { videoTracks: [], subtitles: [], audioTracks: [] };
  // Its parser is loaded only when it is needed
  const { parseDashManifest } = await import("./dash_manifest.ts");
  return parseDashManifest(text, address);
}
