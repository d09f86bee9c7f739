/*
 * Turns the text of a DASH manifest into lists of video tracks, audio tracks and subtitles. One
 * period is picked and its sets are walked in order: a video set gives a track for each
 * representation, an audio set gives one track, a text set at most one subtitle. The lists are
 * filled inside one `try`, so an error is logged and what was gathered until then is returned.
 */
import { DashFault, dashSegments } from "../../shared/dash/dash_segments.ts";
import { type DashPeriod, type DashRepresentation, type DashSet, readDash } from "../../shared/dash/read_dash.ts";
import { errorText, log } from "../../shared/log.ts";
import {
  type ManifestAudioTrack,
  type ManifestData,
  type ManifestSubtitle,
  type ManifestVideoTrack,
  mostTracks,
} from "../sources/film_tracks.ts";
import { videoMimeType } from "./codecs.ts";

/** A fault ends the reading; what was found before it is kept. */
export function parseDashManifest(text: string, address: string): ManifestData {
  const videoTracks: ManifestVideoTrack[] = [];
  const audioTracks: ManifestAudioTrack[] = [];
  const subtitles: ManifestSubtitle[] = [];
  // Counts the text sets looked at, not the subtitles found, so sets that give none use up the
  // limit too.
  let triedTexts = 0;
  try {
    for (const set of mainPeriod(readDash(text, address).periods)?.sets ?? []) {
      const { kind, language, name = language } = set;
      if (kind === "video") for (const each of set.representations) add(videoTracks, videoTrackOf(each));
      else if (kind === "audio") add(audioTracks, { index: audioTracks.length, label: name, language });
      else if (kind === "text" && triedTexts++ < mostTracks) {
        const subtitle = subtitleOf(set);
        if (subtitle) subtitles.push(subtitle);
      }
    }
  } catch (error) {
    log(`Exception on dash parse: ${errorText(error)}`);
  }
  return { videoTracks, subtitles, audioTracks };
}

function add<T>(tracks: T[], track: T): void {
  if (tracks.length < mostTracks) tracks.push(track);
}

/** Each part of a film lists its tracks anew; what comes before and between them may have fewer. */
function mainPeriod(periods: readonly DashPeriod[]): DashPeriod | undefined {
  const withVideo = periods.filter(({ sets }) => sets.some(({ kind }) => kind === "video"));
  const length = ({ durationSeconds }: DashPeriod) => durationSeconds ?? 0;
  // Of periods with 30, 1400 and 900 seconds the one of 1400 is read. The sort is stable, so of
  // equally long ones the earlier wins. Without video in any period the first serves, and its
  // sounds are still listed.
  return withVideo.toSorted((a, b) => length(b) - length(a))[0] ?? periods[0];
}

function videoTrackOf(representation: DashRepresentation): ManifestVideoTrack {
  const { id, width, height, bandwidth, frameRate, codecs, isReadable } = representation;
  // This ends the reading in `parseDashManifest`: later sets are not read either.
  if (!isReadable) throw new TypeError(`the sizes of "${id}" are no whole numbers`);
  // A frame rate counts only when it is written in digits alone: "25" gives 25, but "30000/1001"
  // gives 0.
  return {
    id: id ?? "",
    width: width ?? 0,
    height: height ?? 0,
    bitrate: bandwidth ?? 0,
    frameRate: /^\d+$/.test(frameRate ?? "") ? Number(frameRate) : 0,
    codecs,
    mimeType: videoMimeType(codecs),
  };
}

/** Only one that is a text file of its own: the engine has the others. */
function subtitleOf({ name, language, isForced, representations }: DashSet): ManifestSubtitle | null {
  const [representation] = representations;
  const address = representation?.mimeType?.startsWith("text/") ? singleFileOf(representation) : null;
  if (!address) return null;
  return {
    name: name ?? language ?? "",
    language,
    isForced,
    addresses: [address],
    isSegmented: false,
    targetDurationMs: 0,
    segments: [],
    isDefault: false,
  };
}

function singleFileOf(representation: DashRepresentation): string | null {
  try {
    const [first, second] = dashSegments(representation);
    // A second segment means that no single address has the whole text.
    return first && !second ? first.url : null;
  } catch (error) {
    // A `DashFault` costs only this subtitle, while another error ends the whole reading.
    if (error instanceof DashFault) return null;
    throw error;
  }
}
