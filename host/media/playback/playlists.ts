/*
 * Writes the HLS playlists as text, purely from the media information and the conversion plan. The
 * main playlist ties video, audio and text subtitles together by group names and points to one
 * playlist for each track. A track playlist derives its segments from the plan's boundaries, which
 * the server of the segments reads by the same index. Addresses are relative, so they resolve
 * against wherever the playlist was fetched.
 */
import type { ConversionPlan, ConvertedTrack } from "../converter/messages.ts";
import type { MediaInfo } from "../media_info.ts";

const SEGMENT_TYPE = "m4s";

/** The playlist that names every track of a converted medium. */
export function mainPlaylist(media: MediaInfo, plan: ConversionPlan, audioIndex: number): string {
  const lines = ["#EXTM3U", "#EXT-X-VERSION:7", "#EXT-X-INDEPENDENT-SEGMENTS"];
  // Audio tracks that the plan doesn't convert are left out, since no segments could be asked of
  // them.
  const sounds = media.audio.filter((track) => plan.tracks[`audio${track.index}`] !== undefined);
  const video = plan.tracks.video;
  // Falls back to the first converted track when the chosen one isn't in the plan; undefined when
  // there is no sound at all.
  const first = sounds.find((track) => track.index === audioIndex) ?? sounds[0];
  // Without video the stream below points straight to the playlist of the chosen sound, so no
  // audio group is declared.
  for (const track of video === undefined ? [] : sounds) {
    lines.push(
      attributes("#EXT-X-MEDIA", {
        TYPE: "AUDIO",
        "GROUP-ID": quoted("audio"),
        NAME: quoted(nameOf(track, track.index)),
        LANGUAGE: track.language === null ? null : quoted(track.language),
        DEFAULT: track === first ? "YES" : "NO",
        AUTOSELECT: "YES",
        URI: quoted(`audio${track.index}.m3u8`),
      }),
    );
  }
  // Bitmap subtitles have no text to send as WebVTT. The SUBTITLES attribute below uses the same
  // condition, so the group is named only when it has members.
  for (const track of media.subtitles.filter((candidate) => !candidate.bitmap)) {
    lines.push(
      attributes("#EXT-X-MEDIA", {
        TYPE: "SUBTITLES",
        "GROUP-ID": quoted("subtitles"),
        NAME: quoted(nameOf(track, track.index)),
        LANGUAGE: track.language === null ? null : quoted(track.language),
        DEFAULT: "NO",
        AUTOSELECT: "NO",
        FORCED: track.forced ? "YES" : "NO",
        URI: quoted(`subtitles${track.index}.m3u8`),
      }),
    );
  }
  const sound = first === undefined ? undefined : plan.tracks[`audio${first.index}`];
  const codecs = [video?.codec, sound?.codec].filter((codec) => codec !== undefined);
  lines.push(
    attributes("#EXT-X-STREAM-INF", {
      BANDWIDTH: String(bandwidthOf(media, video)),
      CODECS: quoted(codecs.join(",")),
      RESOLUTION: video === undefined ? null : `${video.width}x${video.height}`,
      "FRAME-RATE": video === undefined || video.frameRate === 0 ? null : video.frameRate.toFixed(3),
      AUDIO: video === undefined || first === undefined ? null : quoted("audio"),
      SUBTITLES: media.subtitles.some((track) => !track.bitmap) ? quoted("subtitles") : null,
      // Saves the player from looking for them in several segments before it starts
      "CLOSED-CAPTIONS": "NONE",
    }),
    video === undefined ? `audio${first?.index ?? 0}.m3u8` : "video.m3u8",
  );
  return `${lines.join("\n")}\n`;
}

/** The playlist of one track: all its segments, though they are made only when they are asked for. */
export function trackPlaylist(plan: ConversionPlan, track: string): string {
  const subtitles = track.startsWith("subtitles");
  // Boundaries of [0, 6000, 10500] give lengths of 6 and 4.5 seconds. The target duration is the
  // longest one rounded up, here 6, as no segment may exceed it.
  const lengths = plan.boundariesMs.slice(1).map((end, index) => (end - plan.boundariesMs[index]!) / 1000);
  return [
    "#EXTM3U",
    "#EXT-X-VERSION:7",
    "#EXT-X-PLAYLIST-TYPE:VOD",
    `#EXT-X-TARGETDURATION:${Math.ceil(Math.max(...lengths))}`,
    ...(subtitles ? [] : [`#EXT-X-MAP:URI="${track}/header.mp4"`]),
    ...lengths.flatMap((length, index) => [
      `#EXTINF:${length.toFixed(6)},`,
      `${track}/${index}.${subtitles ? "vtt" : SEGMENT_TYPE}`,
    ]),
    "#EXT-X-ENDLIST",
    "",
  ].join("\n");
}

function bandwidthOf(media: MediaInfo, video: ConvertedTrack | undefined): number {
  // `||` also passes over a bitrate of 0, which `??` would keep.
  return video?.bitrate || media.video[0]?.bitrate || 5_000_000;
}

function nameOf(track: { label: string | null; language: string | null }, index: number): string {
  return track.label ?? track.language ?? String(index + 1);
}

function attributes(tag: string, values: Record<string, string | null>): string {
  // Attributes set to null are left out entirely, name included.
  const given = Object.entries(values).filter(([, value]) => value !== null);
  return `${tag}:${given.map(([name, value]) => `${name}=${value}`).join(",")}`;
}

function quoted(text: string): string {
  // A quoted HLS value can hold neither double quotes nor line breaks, and labels come from the
  // medium.
  return `"${text.replaceAll('"', "'").replaceAll(/[\r\n]+/g, " ")}"`;
}
