import { playlistLines } from "../../../../src/shared/hls_lines.ts";
import { attributesOf, type Rename, withAttribute, withRenamedUri } from "./playlist_lines.ts";

/** Null: as the playlist has it. */
export interface TrackChoice {
  readonly audioId: string | null;
  readonly subtitleId: string | null;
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

export function isMasterPlaylist(text: string): boolean {
  return /^#EXT-X-(STREAM-INF|MEDIA):/m.test(text);
}

/** One for each sound or subtitle, however many qualities it comes in. */
export function tracksOfMaster(text: string, type: TrackType): HlsTrack[] {
  const tracks = new Map<string, HlsTrack>();
  for (const line of playlistLines(text)) {
    const track = trackIn(line, type);
    if (!track) continue;
    const known = tracks.get(track.id);
    tracks.set(track.id, known ? { ...known, isDefault: known.isDefault || track.isDefault } : track);
  }
  return [...tracks.values()];
}

/** Its playlists in their order, without those for fast winding. */
export function playlistsOfMaster(text: string, base: string): string[] {
  const addresses: string[] = [];
  masterForReceiver(text, base, { audioId: null, subtitleId: null, hidesSubtitles: false }, (address) => {
    addresses.push(address);
    return address;
  });
  return [...new Set(addresses)];
}

/** Offers only what was chosen. */
export function masterForReceiver(text: string, base: string, choice: TrackChoice, rename: Rename): string {
  const lines = [...playlistLines(text)];
  const audio = keptGroups(lines, "AUDIO", choice.audioId);
  const subtitles = choice.hidesSubtitles ? new Set<string>() : keptGroups(lines, "SUBTITLES", choice.subtitleId);
  const written: string[] = [];
  for (const line of lines) {
    if (/^#EXT-X-(I-FRAME-STREAM-INF|SESSION-DATA|SESSION-KEY|CONTENT-STEERING):/.test(line)) continue;
    if (line.startsWith("#EXT-X-MEDIA:")) {
      const media = mediaForReceiver(line, choice, audio);
      if (media !== null) written.push(withRenamedUri(media, base, rename));
    } else if (line.startsWith("#EXT-X-STREAM-INF:")) {
      const group = attributesOf(line).get("SUBTITLES");
      const hasSubtitles = group !== undefined && subtitles.has(group);
      const variant = hasSubtitles ? line : withAttribute(line, "SUBTITLES", null);
      written.push(choice.hidesSubtitles ? withAttribute(variant, "CLOSED-CAPTIONS", "NONE") : variant);
    } else if (line.startsWith("#")) written.push(line);
    else written.push(rename(new URL(line, base).href));
  }
  return `${written.join("\n")}\n`;
}

/** Null for what wasn't chosen. */
function mediaForReceiver(line: string, choice: TrackChoice, audioGroups: ReadonlySet<string>): string | null {
  const attributes = attributesOf(line);
  const type = attributes.get("TYPE");
  if (type === "CLOSED-CAPTIONS") return choice.hidesSubtitles ? null : line;
  const isAudio = type === "AUDIO";
  if (!isAudio && choice.hidesSubtitles) return null;
  const wanted = isAudio ? choice.audioId : choice.subtitleId;
  // A quality without the chosen sound keeps those that it has
  if (wanted === null || (isAudio && !audioGroups.has(attributes.get("GROUP-ID") ?? ""))) return line;
  if (idOf(attributes) !== wanted) return null;
  return withAttribute(withAttribute(line, "DEFAULT", "YES"), "AUTOSELECT", "YES");
}

/** The groups that have the wanted track, or any when none is wanted. */
function keptGroups(lines: readonly string[], type: TrackType, wanted: string | null): Set<string> {
  const tracks = lines.flatMap((line) => trackIn(line, type) ?? []);
  return new Set(tracks.filter(({ id }) => wanted === null || id === wanted).map(({ groupId }) => groupId));
}

function trackIn(line: string, type: TrackType): HlsTrack | null {
  if (!line.startsWith("#EXT-X-MEDIA:")) return null;
  const attributes = attributesOf(line);
  if (attributes.get("TYPE") !== type) return null;
  const language = attributes.get("LANGUAGE") || "und";
  return {
    id: idOf(attributes),
    label: attributes.get("NAME") || language,
    language,
    groupId: attributes.get("GROUP-ID") ?? "",
    isDefault: attributes.get("DEFAULT") === "YES",
  };
}

/** The same in every quality, and after the source was renewed. */
function idOf(attributes: ReadonlyMap<string, string>): string {
  const names = ["TYPE", "LANGUAGE", "NAME"].map((name) => attributes.get(name) ?? "");
  return [...names, attributes.get("CHARACTERISTICS") ?? ""].join("|").replace(/\|$/, "");
}
