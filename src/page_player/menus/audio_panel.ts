/*
 * Offers the audio tracks of a film and hands the chosen one to the controller. The tracks are
 * listed once, before the panel opens; the function given to the panel reads the selected track as
 * a signal and marks the playing one on each run.
 */
import type { Choice } from "../../player_kit/controls/panels/choices.tsx";
import { showChoicePanel } from "../../player_kit/controls/panels/show_side_panel.tsx";
import type { ManifestAudioTrack } from "../../player_kit/sources/film_tracks.ts";
import { numberAlike, trackNames } from "../../player_kit/tracks/language_names.ts";
import { errorText, log } from "../../shared/log.ts";
import type { TarvixController } from "../controller/tarvix_controller.ts";
import { playingAudioTrack } from "../controller/tracks/audio_tracks.ts";

export async function showAudioPanel(controller: TarvixController): Promise<void> {
  const { selectedAudioTrack, translations } = controller.state;
  const tracks = await controller.listAudioTracks();
  const { audioText, defaultText } = translations.peek();
  await showChoicePanel(controller, audioText, () => {
    const playing = playingAudioTrack(tracks, selectedAudioTrack.value);
    // The mark is set by identity, so it needs the very object from `tracks`, not an equal one.
    const choices = tracks.map((track) => audioChoice(controller, track, track === playing));
    // A film without listed tracks still gets one entry, already chosen and without effect.
    return choices.length > 0 ? numberAlike(choices) : [{ label: defaultText, isChosen: true, choose() {} }];
  });
}

function audioChoice(controller: TarvixController, track: ManifestAudioTrack, isChosen: boolean): Choice {
  // The detail stands below the name if there is one; without a name it becomes the label and
  // isn't shown twice. With neither, the track of index 0 reads "Audio 1".
  const { name, detail } = trackNames(track.label, track.language);
  return {
    label: name ?? detail ?? `Audio ${track.index + 1}`,
    detail: name && detail,
    isChosen,
    choose() {
      controller
        .selectAudioTrack(track)
        .catch((error) => log(`Unable to select audio track ${track.index}: ${errorText(error)}`));
    },
  };
}
