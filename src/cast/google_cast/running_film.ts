/*
 * Keeps, under one key in the platform's preferences, the little that identifies a film still
 * playing on a receiver after the page has gone. Remembering writes one flat JSON object over the
 * previous one; reading checks it and rebuilds a request from it. A rejected read counts as
 * nothing stored, and a rejected write is only logged, so casting goes on without the memory.
 */
import { platform } from "../../platform/index.ts";
import { textOr } from "../../shared/json/lenient_json.ts";
import { isJsonObject, parseJsonOrNull } from "../../shared/json/ordered_json.ts";
import { errorText, log } from "../../shared/log.ts";
import { type CastMediaRequest, createCastRequest } from "../models/cast_media_request.ts";

/** The film plays on when the page goes; the next page learns from this what it is. */
export interface RunningFilm {
  /** Of the receiver. */
  readonly sessionId: string;
  readonly media: CastMediaRequest;
}

const key = "googleCastRunningFilm";

export async function readRunningFilm(): Promise<RunningFilm | null> {
  const stored = parseJsonOrNull(
    (await platform()
      .preferences.getString(key)
      .catch(() => null)) ?? "",
  );
  if (!isJsonObject(stored)) return null;
  const { sessionId, mediaId, title, progressId } = stored;
  // These three strings are required; the fields after them fall back to defaults instead.
  if (typeof sessionId !== "string" || typeof mediaId !== "string" || typeof title !== "string") return null;
  // No url was stored, so it stays null here: the request names the film but can't say where it
  // is.
  const media = createCastRequest({
    mediaId,
    title,
    kind: "remote",
    mimeType: textOr(stored.mimeType, "video/mp4"),
    subtitle: textOr(stored.subtitle, null),
    imageUrl: textOr(stored.imageUrl, null),
    metadata: typeof progressId === "string" ? { progressId } : {},
  });
  return { sessionId, media };
}

/** Without its address and headers, which are secret. */
export async function rememberRunningFilm({ sessionId, media }: RunningFilm): Promise<void> {
  const { mediaId, title, mimeType, subtitle, imageUrl, metadata } = media;
  const { progressId } = metadata;
  // `JSON.stringify` leaves out a `progressId` that is undefined, and reading then gives empty
  // metadata.
  const stored = JSON.stringify({ sessionId, mediaId, title, mimeType, subtitle, imageUrl, progressId });
  await platform()
    .preferences.setString(key, stored)
    .catch((error) => log(`The running film is not remembered: ${errorText(error)}`, { name: "lumora_cast" }));
}
