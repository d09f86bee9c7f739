/*
 * Maps each requested name to one HTTP answer. Playlists are computed from the plan on the spot,
 * while headers, segments and subtitle cues are awaited from the converting process through
 * `playback.call`. The names accepted here mirror those the playlists hand out, so the two must
 * change together. The response is written only once the content is complete, so an earlier
 * failure leaves it untouched for the caller.
 */
import type { ServerResponse } from "node:http";
import type { ConversionPlan, ConvertedTrackName } from "../converter/messages.ts";
import { MediaFault } from "../media_fault.ts";
import type { Playback } from "./playback.ts";
import { mainPlaylist, trackPlaylist } from "./playlists.ts";

const PLAYLIST = "application/vnd.apple.mpegurl";

/** Answers what the player asks for of a converted medium: playlists, headers and segments. */
export async function serveConversionFile(playback: Playback, name: string, response: ServerResponse): Promise<void> {
  const { media, plan, audioIndex } = playback;
  if (media === null || plan === null) throw new MediaFault("http_404", "not prepared");
  if (name === "main.m3u8") return send(response, PLAYLIST, mainPlaylist(media, plan, audioIndex));
  const playlist = /^((?:video|audio\d+|subtitles\d+))\.m3u8$/.exec(name);
  if (playlist !== null) return send(response, PLAYLIST, trackPlaylist(plan, playlist[1]!));
  const text = /^subtitles(\d+)\/(\d+)\.vtt$/.exec(name);
  if (text !== null) return send(response, "text/vtt", await webVtt(playback, plan, Number(text[1]), Number(text[2])));
  // One of the two last groups matches: "audio1/12.m4s" gives track "audio1" and index 12,
  // "video/header.mp4" leaves the index undefined.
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

async function webVtt(playback: Playback, plan: ConversionPlan, track: number, segment: number): Promise<string> {
  // Segments lie between neighbouring boundaries: with [0, 6000, 12000], segment 1 runs from 6000
  // to 12000, and segment 2 has no end and is refused.
  const [startMs, endMs] = [plan.boundariesMs[segment], plan.boundariesMs[segment + 1]];
  if (startMs === undefined || endMs === undefined) throw new MediaFault("http_404", "no such segment");
  // Keyed by times and text, so a cue that comes back in more than one answer is written once.
  const lines = new Map<string, string>();
  for (let fromMs = startMs; fromMs < endMs; ) {
    const { cues, untilMs } = await playback.call("cues", { index: track, fromMs, toMs: endMs });
    for (const cue of cues) {
      const times = `${clock(cue.startMs)} --> ${clock(cue.endMs)}`;
      // An empty line would end the cue
      const text = (cue.text ?? "").replaceAll("-->", "->").replace(/\n{2,}/g, "\n");
      lines.set(times + text, `${times}\n${text}\n`);
    }
    // Moves on by at least 1 ms, so the loop ends even when an answer makes no progress.
    fromMs = Math.max(untilMs, fromMs + 1);
  }
  return ["WEBVTT\n", ...lines.values()].join("\n");
}

function clock(timeMs: number): string {
  // 3723004 becomes "1970-01-01T01:02:03.004Z", of which "01:02:03.004" is kept. Times before 0
  // count as 0.
  const time = new Date(Math.max(0, timeMs)).toISOString();
  return time.slice(11, 23);
}

function send(response: ServerResponse, type: string, content: string | Uint8Array): void {
  // Turned into bytes first, because the content length counts bytes and not characters.
  const body = Buffer.from(content as Uint8Array);
  response
    .writeHead(200, { "content-type": type, "content-length": body.length, "cache-control": "no-store" })
    .end(body);
}
