import type { ServerResponse } from "node:http";
import type { ConvertedTrackName } from "../converter/messages.ts";
import { MediaFault } from "../media_fault.ts";
import type { Playback } from "./playback.ts";
import { mainPlaylist, trackPlaylist } from "./playlists.ts";

const PLAYLIST = "application/vnd.apple.mpegurl";

/** Answers what the player asks for of a converted medium: playlists, headers and segments. */
export async function serveConversionFile(
  playback: Playback,
  name: string,
  audioIndex: number,
  response: ServerResponse,
): Promise<void> {
  const { media, plan } = playback;
  if (media === null || plan === null) throw new MediaFault("http_404", "not prepared");
  if (name === "main.m3u8") return send(response, PLAYLIST, mainPlaylist(media, plan, audioIndex));
  const playlist = /^((?:video|audio\d+|subtitles\d+))\.m3u8$/.exec(name);
  if (playlist !== null) return send(response, PLAYLIST, trackPlaylist(plan, playlist[1]!));
  const file = /^(video|audio\d+)\/(?:(header)\.mp4|(\d+)\.m4s)$/.exec(name);
  if (file === null) throw new MediaFault("http_404", "no such file");
  const track = file[1] as ConvertedTrackName;
  const type = track === "video" ? "video/mp4" : "audio/mp4";
  const content =
    file[2] === undefined
      ? playback.call("segment", { track, index: Number(file[3]) })
      : playback.call("header", { track });
  send(response, type, await content);
}

function send(response: ServerResponse, type: string, content: string | Uint8Array): void {
  const body = Buffer.from(content as Uint8Array);
  response
    .writeHead(200, { "content-type": type, "content-length": body.length, "cache-control": "no-store" })
    .end(body);
}
