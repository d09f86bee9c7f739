import type { AudioTrackMap } from "../../shared/channels/player.ts";
import { errorText, log } from "../../shared/log.ts";
import type { RememberedSource } from "../../shared/native_player.ts";
import { languageOfTrack } from "../../shared/subtitles/language_of_track.ts";
import { saveAudioSelection } from "../memory/audio_selection.ts";
import type { ManifestAudioTrack } from "../sources/film_tracks.ts";
import { normaliseLanguage } from "./languages.ts";
import { labelLanguage, reportedIndex, reportedText, withLanguage } from "./track_labels.ts";

/** With readable labels and, where it can be told, a language. */
export function audioTracksFromMaps(maps: readonly Partial<AudioTrackMap>[]): ManifestAudioTrack[] {
  return maps.map((map, position) => {
    const index = reportedIndex(map.index, position);
    const [label, tag] = [reportedText(map.label), reportedText(map.language)];
    const inLabel = labelLanguage(label);
    const inTag = normaliseLanguage(tag);
    const name = inLabel?.name ?? label ?? `Audio ${index + 1}`;
    return {
      index,
      label: withLanguage(name, inTag ?? inLabel?.language ?? null),
      language: inTag ? tag : (inLabel?.language.code ?? null),
    };
  });
}

/** As it is stored: the next copy of the film may write its language another way. */
function rememberedTrack(track: ManifestAudioTrack): ManifestAudioTrack {
  const { language, label } = track;
  return { ...track, language: languageOfTrack(language, label) ?? language };
}

/** As the viewer's choice for a film. Never fails. */
export function rememberAudio(source: RememberedSource, track: ManifestAudioTrack): void {
  saveAudioSelection(source, rememberedTrack(track)).catch((error) =>
    log(`Unable to persist audio selection: ${errorText(error)}`),
  );
}
