/*
 * Lists the tracks of an HLS master playlist and rewrites that playlist so that a receiver sees
 * the chosen ones under the gateway's names. The text is gone through line by line, and line
 * numbers tell which rendition or variant of the parsed playlist a line belongs to. Tracks are
 * matched by the id that `idOf` makes, so an id from `tracksOfMaster` can come back as a
 * `TrackChoice`. Groups tie renditions to variants, and are worked out before any line is written.
 */
import { hlsLines } from "../../../../src/shared/hls/hls_lines.ts";
import type { HlsPlaylist, HlsRendition, HlsVariant } from "../../../../src/shared/hls/read_hls.ts";
import { type Rename, withAttribute } from "./playlist_lines.ts";

/** Null: as the playlist has it. */
export interface TrackChoice {
  readonly audioId: string | null;
  readonly subtitleId: string | null;
  /**
   * Goes before `subtitleId`, and takes away closed captions too.
   */
  readonly hidesSubtitles: boolean;
}

interface HlsTrack {
  readonly id: string;
  readonly label: string;
  readonly language: string;
  readonly groupId: string;
  readonly isDefault: boolean;
}

type TrackType = "AUDIO" | "SUBTITLES";

/** One for each sound or subtitle, however many qualities it comes in. */
export function tracksOfMaster({ renditions }: HlsPlaylist, type: TrackType): HlsTrack[] {
  // "English" in two groups of different quality is one track: the later rendition gives its
  // values, but a default found in either one stays.
  const tracks = new Map<string, HlsTrack>();
  for (const rendition of renditions) {
    if (rendition.type !== type) continue;
    const id = idOf(rendition);
    const language = rendition.language || "und";
    tracks.set(id, {
      id,
      label: rendition.name || language,
      language,
      groupId: rendition.group ?? "",
      isDefault: rendition.isDefault || tracks.get(id)?.isDefault === true,
    });
  }
  return [...tracks.values()];
}

/** The playlists that it names, each once. */
export function playlistsOfMaster({ variants, renditions }: HlsPlaylist): string[] {
  // The place in this list becomes the number in `p0.m3u8`, `p1.m3u8` and so on, renditions first.
  // Those without an address, such as sound inside the variant, take no number.
  return [...new Set([...renditions, ...variants].flatMap(({ url }) => url ?? []))];
}

/**
 * These can name addresses of their own, which would reach the receiver without being renamed.
 */
const notForReceivers = /^#EXT-X-(I-FRAME-STREAM-INF|SESSION-DATA|SESSION-KEY|CONTENT-STEERING)$/;

/** Offers only what was chosen. `playlist` is what `text` says. */
export function masterForReceiver(text: string, playlist: HlsPlaylist, choice: TrackChoice, rename: Rename): string {
  const audio = keptGroups(playlist, "AUDIO", choice.audioId);
  // The empty set makes each variant lose its reference to subtitles.
  const subtitles = choice.hidesSubtitles ? new Set() : keptGroups(playlist, "SUBTITLES", choice.subtitleId);
  const renditions = new Map(playlist.renditions.map((rendition) => [rendition.line, rendition]));
  const variants = new Map(
    playlist.variants.flatMap((variant) => variant.lines.map((line) => [line, variant] as const)),
  );
  const written: (string | null)[] = [];
  for (const { number, tag, text: line } of hlsLines(text)) {
    const rendition = renditions.get(number);
    const variant = variants.get(number);
    if (rendition) written.push(renditionForReceiver(line, rendition, choice, audio, rename));
    else if (variant) {
      // Leaves out all lines of the variant, as its attributes would otherwise apply to the next
      // address.
      if (variant.url === null) continue;
      written.push(tag === null ? rename(variant.url) : variantForReceiver(line, variant, choice, subtitles));
    } else if (tag !== null && !notForReceivers.test(tag)) written.push(line);
  }
  return `${written.filter((line) => line !== null).join("\n")}\n`;
}

/** Null for what wasn't chosen. */
function renditionForReceiver(
  line: string,
  rendition: HlsRendition,
  choice: TrackChoice,
  audioGroups: ReadonlySet<unknown>,
  rename: Rename,
): string | null {
  const { type, url, group } = rendition;
  if (type === "CLOSED-CAPTIONS") return choice.hidesSubtitles ? null : line;
  const isAudio = type === "AUDIO";
  if (!isAudio && choice.hidesSubtitles) return null;
  const renamed = url === null ? line : withAttribute(line, "URI", `"${rename(url)}"`);
  const wanted = isAudio ? choice.audioId : choice.subtitleId;
  // A quality without the chosen sound keeps those that it has
  if (wanted === null || (isAudio && !audioGroups.has(group))) return renamed;
  // Of the wanted kind, only the chosen track stays in its group, marked so that the receiver
  // starts with it: `DEFAULT=NO` is taken out and `DEFAULT=YES,AUTOSELECT=YES` put at the end.
  if (idOf(rendition) !== wanted) return null;
  return withAttribute(withAttribute(renamed, "DEFAULT", "YES"), "AUTOSELECT", "YES");
}

function variantForReceiver(
  line: string,
  { subtitleGroup }: HlsVariant,
  { hidesSubtitles }: TrackChoice,
  subtitleGroups: ReadonlySet<unknown>,
): string {
  // A group whose renditions were all left out must not be named any more.
  const isKept = subtitleGroup === null || subtitleGroups.has(subtitleGroup);
  const variant = isKept ? line : withAttribute(line, "SUBTITLES", null);
  return hidesSubtitles ? withAttribute(variant, "CLOSED-CAPTIONS", "NONE") : variant;
}

/** The groups that have the wanted track, or any when none is wanted. */
function keptGroups({ renditions }: HlsPlaylist, type: TrackType, wanted: string | null): ReadonlySet<unknown> {
  const kept = renditions.filter((track) => track.type === type && (wanted === null || idOf(track) === wanted));
  return new Set(kept.map(({ group }) => group));
}

/** The same in every quality, and after the source was renewed. */
function idOf({ type, language, name, characteristics }: HlsRendition): string {
  // Neither group nor address is part of it, since these differ between qualities. Without
  // characteristics the last bar goes: `AUDIO|en|English`.
  return [type, language, name, characteristics ?? ""].join("|").replace(/\|$/, "");
}
