/*
 * Offers the qualities of a film and sends the chosen one to the controller. The list is
 * `qualityTracks` if that has entries, else the sorted video tracks, with an automatic entry put
 * in front where none is present. If both are empty, a torrent shows the size of its picture, and
 * any other film a lone automatic entry. All of this is worked out in the function given to the
 * panel, from signals.
 */
import type { Choice } from "../../player_kit/controls/panels/choices.tsx";
import { showChoicePanel } from "../../player_kit/controls/panels/show_side_panel.tsx";
import { isTorrent } from "../../player_kit/sources/data_source.ts";
import {
  automaticTrack,
  compareVideoTracks,
  isAutomaticTrack,
  type ManifestVideoTrack,
} from "../../player_kit/sources/film_tracks.ts";
import { errorText, log } from "../../shared/log.ts";
import type { TarvixController } from "../controller/tarvix_controller.ts";
import { qualityLabelForSize, videoTrackText } from "./quality_texts.ts";

export function showQualityPanel(controller: TarvixController): Promise<void> {
  const { qualityTracks, selectedVideoTrack, translations, videoTracks } = controller.state;
  return showChoicePanel(controller, translations.peek().qualityText, () => {
    // `toSorted` makes a copy, so the array inside the signal keeps its order.
    const offered =
      qualityTracks.value.length > 0 ? qualityTracks.value : videoTracks.value.toSorted(compareVideoTracks);
    if (offered.length === 0) return [torrentQuality(controller) ?? videoChoice(controller, automaticTrack, true)];
    const tracks = offered.some(isAutomaticTrack) ? offered : [automaticTrack, ...offered];
    // Null marks no entry at all, not even the automatic one.
    const selected = selectedVideoTrack.value;
    return tracks.map((track) => videoChoice(controller, track, selected !== null && isSameTrack(track, selected)));
  });
}

function videoChoice(controller: TarvixController, track: ManifestVideoTrack, isChosen: boolean): Choice {
  const { width, height } = track;
  // With both sides known, as in 1920 by 1080, the label is "1080p" and this text becomes the
  // detail. If a side is missing or 0, this text is the label.
  const text = videoTrackText(track);
  const names = isAutomaticTrack(track)
    ? { label: controller.state.translations.value.autoText }
    : width && height
      ? { label: qualityLabelForSize(width, height), detail: text }
      : { label: text };
  return {
    ...names,
    isChosen,
    choose() {
      controller.setVideoTrack(track).catch((error) => log(`Unable to select the quality: ${errorText(error)}`));
    },
  };
}

/** A torrent has one quality, that of its file. */
function torrentQuality({ displayValue, state }: TarvixController): Choice | null {
  const source = state.dataSource.value;
  // Missing sides become 0 and are refused below, as is one that rounds to 0.
  const [width, height] = [displayValue.value.size?.width, displayValue.value.size?.height].map((side) =>
    Math.round(side ?? 0),
  ) as [number, number];
  if (!source || !isTorrent(source) || width < 1 || height < 1) return null;
  // 1920 by 804 reads "1080p · 1920×804", since the longer side alone is enough for the name.
  const label = `${qualityLabelForSize(width, height)} · ${width}×${height}`;
  return { label, badge: "TORRENT", isChosen: true, choose() {} };
}

/** The id is only the manifest's own. */
function isSameTrack(a: ManifestVideoTrack, b: ManifestVideoTrack): boolean {
  // The selected track may be another object than the listed one, so all six of these must be
  // equal instead.
  const facts = ["width", "height", "bitrate", "frameRate", "codecs", "mimeType"] as const;
  return facts.every((fact) => a[fact] === b[fact]);
}
