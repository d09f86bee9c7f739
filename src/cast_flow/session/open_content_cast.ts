/*
 * Sends a player source down the path that fits its type: a file, a network address or a torrent.
 * Subtitles are prepared first, for all types. A torrent also needs its metadata read to find the
 * video file, and that reading can be aborted by another cast. Leaving the page during these waits
 * gives the cast up.
 */
import { rememberPageInFront } from "../../navigation/page_of_origin.ts";
import type { TarvixDataSource } from "../../player_kit/sources/data_source.ts";
import { find } from "../../services/registry.ts";
import { errorText, log } from "../../shared/log.ts";
import { videoFiles } from "../../shared/torrent_status.ts";
import { pick } from "../../ui_kit/index.ts";
import type { LocalFileCast } from "../cast_session_controller.ts";
import type { CastMessages } from "./cast_messages.ts";
import type { CastTracks } from "./cast_parts.ts";
import { openContentFailureText } from "./cast_texts.ts";
import type { DirectCast } from "./direct_cast.ts";

interface OpenContentParts {
  readonly direct: DirectCast;
  readonly tracks: CastTracks;
  readonly messages: CastMessages;
  /** Answers what is aborted when something else is cast. */
  readMetadata(title: string): AbortSignal;
  endReading(): void;
}

/** Casts whatever the player could play. */
export async function castOpenContent(
  source: TarvixDataSource,
  title: string,
  parts: OpenContentParts,
): Promise<boolean> {
  const isPageOpen = rememberPageInFront();
  const name = title.trim() || pick("Contenido", "Content");
  const subtitles = await parts.tracks.prepareCastSubtitles(source.subtitles);
  // Preparing the subtitles takes time; if the user has left the page by now, nothing is cast and
  // nothing reported.
  if (!isPageOpen()) return false;
  switch (source.type) {
    case "file":
      return parts.direct.castLocalFile({ path: source.url, title: name, subtitles });
    case "network":
      return parts.direct.castUrl(source, name, subtitles);
    case "torrent":
      return castTorrentSource(source, name, subtitles, parts);
    default: {
      const text = pick(
        "Esta fuente en memoria no se puede enviar al receptor.",
        "This source in memory can't be sent to the receiver.",
      );
      parts.messages.showCastSnackBar(text);
      return false;
    }
  }
}

async function castTorrentSource(
  { url: link, torrentConfiguration }: TarvixDataSource,
  title: string,
  subtitles: LocalFileCast["subtitles"],
  { direct, messages, readMetadata, endReading }: OpenContentParts,
): Promise<boolean> {
  const isPageOpen = rememberPageInFront();
  const signal = readMetadata(title);
  try {
    const metadata = await find("nativeTorrentEngine").resolveTorrentMetadata(link);
    // Something else is being cast, so `endReading` is left out here.
    if (signal.aborted) return false;
    const files = videoFiles(metadata);
    // Undefined when the torrent has no video, which is handled after the `if`.
    const longest = files.toSorted((a, b) => b.length - a.length)[0];
    // The configured index counts only if it is one of the videos. With videos 0 (700 bytes) and 2
    // (1400 bytes), index 0 picks the first, while 5 falls back to the longer one, 2.
    const file = files.find(({ index }) => index === torrentConfiguration.fileIndex) ?? longest;
    if (file && isPageOpen()) {
      // A title equal to the link is no real name, so the torrent's own is shown instead.
      const name = title === link ? metadata.name : title;
      // `await` keeps a rejection inside this `try`. The reading isn't ended here, as
      // `castTorrent` goes on to an attempt of its own.
      return await direct.castTorrent({
        link,
        fileIndex: file.index,
        fileName: file.name,
        item: null,
        title: name,
        subtitles,
      });
    }
    // Reached without a video, or when the page was left; the latter ends without a message.
    endReading();
    if (!file) {
      const text = pick(
        "Este torrent no contiene videos reproducibles.",
        "This torrent does not contain playable videos.",
      );
      messages.showCastSnackBar(text);
    }
  } catch (error) {
    // A failure after the abort no longer matters to the user and isn't even logged.
    if (signal.aborted) return false;
    log(`Open-content torrent Cast failed: ${errorText(error)}`);
    endReading();
    if (isPageOpen()) messages.showCastSnackBar(openContentFailureText(error));
  }
  return false;
}
