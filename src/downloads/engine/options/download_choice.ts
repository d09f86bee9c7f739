/*
 * Holds what the user picks for one download: a video, a set of sounds and a set of subtitles. The
 * picks are signals of ids, from which the current video and the sounds offered for it are
 * computed; choosing a video then renews the chosen sounds. Between downloads the choice travels
 * through the preferences by label instead of by id, and `selection` gives a snapshot with both.
 */
import { computed, type ReadonlySignal, signal } from "@preact/signals";
import { platform } from "../../../platform/index.ts";
import type { MediaAnalysis, MediaTrack } from "../analysis/media_analysis.ts";
import type { MediaTrackSelection } from "../analysis/media_selection.ts";

const lastAudioKey = "lumora.media_download.last_audio_label";
const lastSubtitlesKey = "lumora.media_download.last_subtitle_labels";

/** The sounds that can go with a video; none when it carries its own. */
function compatibleAudioTracks({ kind, audioTracks }: MediaAnalysis, video: MediaTrack | null): readonly MediaTrack[] {
  // A video without a group, or of another kind than HLS, is offered every sound. If no sound
  // shares the video's group, the list is empty.
  return kind === "hls" && video?.groupId
    ? audioTracks.filter(({ groupId }) => groupId === video.groupId)
    : audioTracks;
}

/** The quality, sounds and subtitles that the user picks for one download. */
export class DownloadChoice {
  readonly #analysis: MediaAnalysis;
  readonly #videoId = signal("");
  readonly #audioIds = signal<ReadonlySet<string>>(new Set());
  readonly #subtitleIds = signal<ReadonlySet<string>>(new Set());

  readonly video: ReadonlySignal<MediaTrack | null>;
  /** What there is to choose for that video. */
  readonly audioTracks: ReadonlySignal<readonly MediaTrack[]>;
  readonly audioIds: ReadonlySignal<ReadonlySet<string>> = this.#audioIds;
  readonly subtitleIds: ReadonlySignal<ReadonlySet<string>> = this.#subtitleIds;

  constructor(analysis: MediaAnalysis) {
    const { videoTracks, subtitleTracks } = analysis;
    this.#analysis = analysis;
    // An id that matches no video falls back to the first one; null is left only for an analysis
    // without videos.
    this.video = computed(() => videoTracks.find(({ id }) => id === this.#videoId.value) ?? videoTracks[0] ?? null);
    this.audioTracks = computed(() => compatibleAudioTracks(analysis, this.video.value));
    // Has to come after `audioTracks` is set, because `chooseVideo` reads it to pick the first
    // sound.
    this.chooseVideo(videoTracks[0]?.id ?? "");
    this.#subtitleIds.value = idsOf(subtitleTracks.filter(({ isDefault }) => isDefault));
  }

  chooseVideo(id: string): void {
    this.#videoId.value = id;
    const tracks = this.audioTracks.peek();
    // Chosen sounds that the new video also offers stay. If none does, the default or else the
    // first one is taken: going from group `a` with `a2` to a group holding only `b1` chooses
    // `b1`. With nothing on offer the set becomes empty.
    const kept = tracks.filter((track) => this.#audioIds.peek().has(track.id));
    const usual = tracks.find(({ isDefault }) => isDefault) ?? tracks[0];
    this.#audioIds.value = idsOf(kept.length > 0 || !usual ? kept : [usual]);
  }

  /**
   * The last sound can be switched off as well; no other takes its place until a video is chosen.
   */
  toggleAudio(id: string): void {
    this.#audioIds.value = toggled(this.#audioIds.peek(), id);
  }

  toggleSubtitle(id: string): void {
    this.#subtitleIds.value = toggled(this.#subtitleIds.peek(), id);
  }

  /** Takes the tracks that are called as those of the last download. */
  async applyRemembered(): Promise<void> {
    const { preferences } = platform();
    const [audioLabel, subtitleLabels] = await Promise.all([
      preferences.getString(lastAudioKey),
      preferences.getStringList(lastSubtitlesKey),
    ]);
    const audio = this.audioTracks.peek().find(({ label }) => label === audioLabel);
    if (audio) this.#audioIds.value = idsOf([audio]);
    const remembered = this.#analysis.subtitleTracks.filter(({ label }) => subtitleLabels?.includes(label));
    // Remembered subtitles join those already chosen, whereas a remembered sound replaces the
    // current pick. Without a stored list nothing is added.
    this.#subtitleIds.value = new Set([...this.#subtitleIds.peek(), ...idsOf(remembered)]);
  }

  async remember({ audioLabels, subtitleLabels }: MediaTrackSelection): Promise<void> {
    const { preferences } = platform();
    // Only the first sound is remembered, and a choice without sound leaves the older label in
    // place. The subtitle list is overwritten even when it is empty.
    if (audioLabels[0] !== undefined) await preferences.setString(lastAudioKey, audioLabels[0]);
    await preferences.setStringList(lastSubtitlesKey, subtitleLabels);
  }

  get chosenAudio(): readonly MediaTrack[] {
    // Reads `.value`, so a component or computed signal that uses this getter follows later
    // toggles.
    return this.#analysis.audioTracks.filter(({ id }) => this.#audioIds.value.has(id));
  }

  selection(): MediaTrackSelection {
    const video = this.video.peek();
    const subtitles = this.#analysis.subtitleTracks.filter(({ id }) => this.#subtitleIds.peek().has(id));
    return {
      videoId: video?.id ?? "",
      videoLabel: video?.label ?? "",
      audioIds: idsOf(this.chosenAudio),
      audioLabels: this.chosenAudio.map(({ label }) => label),
      subtitleIds: idsOf(subtitles),
      subtitleLabels: subtitles.map(({ label }) => label),
    };
  }
}

function idsOf(tracks: readonly MediaTrack[]): ReadonlySet<string> {
  return new Set(tracks.map(({ id }) => id));
}

function toggled(ids: ReadonlySet<string>, id: string): ReadonlySet<string> {
  // A copy is needed: a signal notifies its readers only when it gets a different object, so
  // changing the old set would go unnoticed.
  const next = new Set(ids);
  // `delete` answers whether the id was there, so an absent id is added and a present one is
  // already removed.
  if (!next.delete(id)) next.add(id);
  return next;
}
