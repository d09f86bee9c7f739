import type { FilmPieces, MediaService } from "../../media/index.ts";
import { playsDirectly, treatmentsFor } from "../../media/playback/browser_support.ts";
import { GatewayFailure } from "./gateway_failure.ts";

/** What all receivers play in files that they know. */
const played = [
  "avc1.640028",
  "hvc1.1.6.L120.90",
  "vp8",
  "vp09.00.40.08",
  "mp4a.40.2",
  "mp3",
  "opus",
  "vorbis",
  "flac",
];
/** What they play in pieces. Sound of other kinds is converted, pictures never: that would take too long. */
const playedInPieces = ["avc1.640028", "hvc1.1.6.L120.90", "mp4a.40.2"];

/** Null when the receiver plays the file as it is. Fails when it can't play it at all. */
export async function piecesForGoogleCast(media: MediaService, token: string): Promise<FilmPieces | null> {
  const info = await media.probe(token);
  if (info.container === "hls" || info.container === "dash") return null;
  // Of several sounds it plays the first
  if (playsDirectly({ ...info, audio: info.audio.slice(0, 1) }, played)) return null;
  if (treatmentsFor(info, playedInPieces).video === "encode") {
    throw new GatewayFailure("localTranscodeRequired", "The receiver doesn't know the video codec of this film.");
  }
  return media.cut(token, { canPlay: playedInPieces });
}
