/*
 * Keeps the subtitles of one medium, decides which one shows, and hands it to the playback as the
 * index of a track inside the medium or as parsed cues. A medium starts with reset, and
 * selectFirst must follow once its inner tracks are known; before that, no automatic choice is
 * made. Until the viewer selects, each file that arrives makes the choice anew. Reading files and
 * memory takes time, so whatever a later choice or medium has overtaken is dropped.
 */
import { type ReadonlySignal, signal } from "@preact/signals";
import { createSubtitlesSource, type TarvixSubtitlesSource } from "../../player_kit/sources/subtitle_source.ts";
import { readSubtitleFile } from "../../player_kit/subtitles/read_subtitle_file.ts";
import { parseEmbeddedSubtitleTracks, sourceFromEmbeddedTrack } from "../../player_kit/tracks/embedded_subtitles.ts";
import { subtitleTrackLabel } from "../../player_kit/tracks/language_names.ts";
import { RememberedSubtitle, rememberSubtitle } from "../../player_kit/tracks/remembered_subtitle.ts";
import type { AddedSubtitle } from "../../shared/channels/native_player.ts";
import type { NativePlayerLaunch, NativeSubtitleEntry } from "../../shared/native_player.ts";
import { languageOfTrack } from "../../shared/subtitles/language_of_track.ts";
import { parseSubtitles } from "../../shared/subtitles/parse_subtitles.ts";
import { type SubtitleStyle, standardStyle } from "../../ui_kit/index.ts";
import type { Playback } from "./native_playback.ts";

/** One line of the list of subtitles. */
export type SubtitleTrack = {
  readonly label: string;
  readonly source: TarvixSubtitlesSource;
};

const smallest = 10;
const largest = 48;
/**
 * One shared object, because #chooseAgain compares sources by identity.
 */
const none = createSubtitlesSource({ type: "none" });

type SubtitledPlayback = Pick<Playback, "embeddedSubtitles" | "showSubtitles" | "setSubtitleDelay">;

/** The subtitles that can be chosen, the chosen one, and how it looks. */
export class SubtitleTracks {
  readonly #playback: SubtitledPlayback;
  readonly #external = signal<readonly SubtitleTrack[]>([]);
  readonly #selected = signal<SubtitleTrack | null>(null);
  readonly #style = signal(standardStyle);
  readonly #delayMs = signal(0);
  /** Read when they are first wanted. */
  readonly #texts = new WeakMap<TarvixSubtitlesSource, string>();
  #launch: Pick<NativePlayerLaunch, "memory" | "embeddedSubtitles"> | null = null;
  /**
   * Asked for once per medium; files that arrive later wait for the same promise.
   */
  #remembered: Promise<RememberedSubtitle> | null = null;
  #areTracksKnown = false;
  /** By the viewer, for this medium. */
  #isChosen = false;
  /**
   * Raised by reset and by each #show. A read that ends under an older number no longer sets the
   * cues.
   */
  #choice = 0;

  readonly selected: ReadonlySignal<SubtitleTrack | null> = this.#selected;
  readonly style: ReadonlySignal<SubtitleStyle> = this.#style;
  readonly delayMs: ReadonlySignal<number> = this.#delayMs;

  constructor(playback: SubtitledPlayback) {
    this.#playback = playback;
  }

  get tracks(): readonly SubtitleTrack[] {
    const found = this.#launch?.embeddedSubtitles ? this.#playback.embeddedSubtitles.value : [];
    // Labels are looked up by place, so the parsed tracks must line up with the found ones. One
    // without a label is called by its place, counted from 1.
    const embedded = parseEmbeddedSubtitleTracks(found).map((track, place) => ({
      label: subtitleTrackLabel(found[place]!) ?? String(place + 1),
      source: sourceFromEmbeddedTrack(track),
    }));
    return [...this.#external.value, ...embedded];
  }

  /** For a new medium. Its headers also go with its subtitles. */
  reset(launch: Pick<NativePlayerLaunch, "subtitles" | "headers" | "memory" | "embeddedSubtitles">): void {
    // Makes a read that is still under way for the former medium count for nothing.
    this.#choice++;
    this.#launch = launch;
    this.#remembered = null;
    this.#areTracksKnown = false;
    this.#isChosen = false;
    this.#selected.value = null;
    this.#delayMs.value = 0;
    this.#playback.setSubtitleDelay(0);
    this.#external.value = launch.subtitles.map((entry) => trackOfEntry(entry, launch.headers));
  }

  /** Once the tracks inside the medium are known. */
  async selectFirst(): Promise<void> {
    this.#areTracksKnown = true;
    await this.#chooseAgain();
  }

  /** Null: none. False: there was nothing in it to show. */
  async select(track: SubtitleTrack | null): Promise<boolean> {
    // Set before anything is awaited, so that a #chooseAgain still waiting for the memory gives
    // way to the viewer.
    this.#isChosen = true;
    // Choosing nothing is remembered too, as a choice of its own.
    if (this.#launch) rememberSubtitle(this.#launch.memory, track?.source ?? none);
    return this.#show(track);
  }

  /**
   * A file without content is only offered, and shows if the automatic choice falls on it. One
   * with content counts as the viewer's own choice: it is selected and remembered at once.
   */
  async add(added: AddedSubtitle): Promise<void> {
    if (added.content === undefined) {
      this.#offer(trackOfEntry(added, {}));
      return this.#chooseAgain();
    }
    const { label: name, language = null, content } = added;
    await this.select(this.#offer(trackOf(createSubtitlesSource({ type: "memory", content, name, language }))));
  }

  setStyle(style: Partial<SubtitleStyle>): void {
    const { size, color } = { ...this.#style.value, ...style };
    // A size of 60 becomes 48, and one of 4 becomes 10.
    this.#style.value = { size: Math.min(largest, Math.max(smallest, size)), color };
  }

  setDelay(delayMs: number): void {
    this.#delayMs.value = delayMs;
    this.#playback.setSubtitleDelay(delayMs);
  }

  /** The text of the chosen subtitles, where there is one. */
  async text(): Promise<string | null> {
    const source = this.#selected.value?.source;
    // A track inside the medium is shown by its index, and its text isn't read here.
    return source && source.nativeTrackIndex === null ? this.#read(source) : null;
  }

  /** Until the viewer chooses: what he chose last, else the one meant to show. */
  async #chooseAgain(): Promise<void> {
    const launch = this.#launch;
    if (this.#isChosen || !launch || !this.#areTracksKnown) return;
    this.#remembered ??= RememberedSubtitle.of(launch.memory);
    const remembered = await this.#remembered;
    // During the wait the viewer may have chosen or another medium may have begun, so both are
    // checked again.
    if (this.#isChosen || launch !== this.#launch) return;
    const { tracks } = this;
    // The shared none is among the candidates, so a remembered wish for no subtitles wins over an
    // entry marked as default.
    const chosen =
      remembered.find([...tracks.map(({ source }) => source), none], true) ??
      this.#external.value.find(({ source }) => source.selectedByDefault)?.source ??
      none;
    const index = chosen.nativeTrackIndex;
    const shown = this.#selected.value?.source ?? none;
    // What shows already is left alone. Tracks inside the medium are compared by index, as their
    // list is built anew on each read.
    if (index === null ? chosen === shown : index === shown.nativeTrackIndex) return;
    // A remembered source may be absent from the list, and is then added to it.
    const offered = tracks.find(({ source }) => source === chosen);
    await this.#show(chosen.type === "none" ? null : (offered ?? this.#offer(trackOf(chosen))));
  }

  /** In place of the same one. */
  #offer(track: SubtitleTrack): SubtitleTrack {
    // Two tracks are the same if their first address is, or the label where there is no address.
    // The newer one goes to the end.
    const placeOf = ({ label, source }: SubtitleTrack) => source.urls?.[0] ?? label;
    this.#external.value = [...this.#external.value.filter((other) => placeOf(other) !== placeOf(track)), track];
    return track;
  }

  /**
   * False only when the text was still wanted at the end and gave no cues; an overtaken call
   * answers true. A failed read is caught, so it doesn't reject.
   */
  async #show(track: SubtitleTrack | null): Promise<boolean> {
    const choice = ++this.#choice;
    this.#selected.value = track;
    const index = track?.source.nativeTrackIndex ?? null;
    // For a file this passes null, as for no subtitles, until its text is read.
    this.#playback.showSubtitles(index);
    if (track === null || index !== null) return true;
    const text = await this.#read(track.source).catch(() => "");
    if (choice !== this.#choice) return true;
    const cues = parseSubtitles(text);
    this.#playback.showSubtitles(cues);
    return cues.length > 0;
  }

  async #read(source: TarvixSubtitlesSource): Promise<string> {
    const { content, urls } = source;
    // A read that fails stores nothing, so the next call tries again.
    const text = this.#texts.get(source) ?? content ?? (await readSubtitleFile(urls?.[0] ?? "", source)) ?? "";
    this.#texts.set(source, text);
    return text;
  }
}

function trackOf(source: TarvixSubtitlesSource): SubtitleTrack {
  return { label: source.name ?? "", source };
}

function trackOfEntry(
  { uri, language, label: name, selectedByDefault, isOfOtherVideo = false }: NativeSubtitleEntry,
  headers: Readonly<Record<string, string>>,
): SubtitleTrack {
  const label = subtitleTrackLabel({ label: name, language, forced: false }) ?? uri.split("/").at(-1)!;
  return {
    label,
    source: createSubtitlesSource({
      type: "network",
      name: name ?? label,
      urls: [uri],
      language: languageOfTrack(language, name),
      headers: new Map(Object.entries(headers)),
      selectedByDefault,
      isOfOtherVideo,
    }),
  };
}
