import { type ReadonlySignal, signal } from "@preact/signals";
import { createSubtitlesSource, type TarvixSubtitlesSource } from "../../player_kit/sources/subtitle_source.ts";
import { readSubtitleFile } from "../../player_kit/subtitles/read_subtitle_file.ts";
import { parseEmbeddedSubtitleTracks, sourceFromEmbeddedTrack } from "../../player_kit/tracks/embedded_subtitles.ts";
import { subtitleTrackLabel } from "../../player_kit/tracks/language_names.ts";
import { RememberedSubtitle, rememberSubtitle } from "../../player_kit/tracks/remembered_subtitle.ts";
import { labelLanguage } from "../../player_kit/tracks/track_labels.ts";
import type { AddedSubtitle } from "../../shared/channels/native_player.ts";
import type { NativePlayerLaunch, NativeSubtitleEntry } from "../../shared/native_player.ts";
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
  #choice = 0;

  readonly selected: ReadonlySignal<SubtitleTrack | null> = this.#selected;
  readonly style: ReadonlySignal<SubtitleStyle> = this.#style;
  readonly delayMs: ReadonlySignal<number> = this.#delayMs;

  constructor(playback: SubtitledPlayback) {
    this.#playback = playback;
  }

  get tracks(): readonly SubtitleTrack[] {
    const found = this.#launch?.embeddedSubtitles ? this.#playback.embeddedSubtitles.value : [];
    const embedded = parseEmbeddedSubtitleTracks(found).map((track, place) => ({
      label: subtitleTrackLabel(found[place]!) ?? String(place + 1),
      source: sourceFromEmbeddedTrack(track),
    }));
    return [...this.#external.value, ...embedded];
  }

  /** For a new medium. Its headers also go with its subtitles. */
  reset(launch: Pick<NativePlayerLaunch, "subtitles" | "headers" | "memory" | "embeddedSubtitles">): void {
    this.#choice++;
    this.#launch = launch;
    this.#selected.value = null;
    this.#delayMs.value = 0;
    this.#playback.setSubtitleDelay(0);
    this.#external.value = launch.subtitles.map((entry) => trackOfEntry(entry, launch.headers));
  }

  /** Once the tracks inside the medium are known: the viewer's last choice, else the one meant to show. */
  async selectFirst(): Promise<void> {
    if (this.#selected.value || !this.#launch) return;
    const choice = this.#choice;
    const remembered = await RememberedSubtitle.of(this.#launch.memory);
    if (choice !== this.#choice) return;
    const { tracks } = this;
    const chosen =
      remembered.find([...tracks.map(({ source }) => source), none], true) ??
      this.#external.value.find(({ source }) => source.selectedByDefault)?.source;
    if (!chosen || chosen.type === "none") return;
    await this.#show(tracks.find(({ source }) => source === chosen) ?? this.#offer(chosen));
  }

  /** Null: none. False: there was nothing in it to show. */
  async select(track: SubtitleTrack | null): Promise<boolean> {
    if (this.#launch) rememberSubtitle(this.#launch.memory, track?.source ?? none);
    return this.#show(track);
  }

  async add({ label: name, language, content, uri }: AddedSubtitle): Promise<boolean> {
    const place = uri === undefined ? { type: "memory" as const, content } : { type: "network" as const, urls: [uri] };
    return this.select(this.#offer(createSubtitlesSource({ ...place, name, language: language ?? null })));
  }

  setStyle(style: Partial<SubtitleStyle>): void {
    const { size, color } = { ...this.#style.value, ...style };
    this.#style.value = { size: Math.min(largest, Math.max(smallest, size)), color };
  }

  setDelay(delayMs: number): void {
    this.#delayMs.value = delayMs;
    this.#playback.setSubtitleDelay(delayMs);
  }

  /** The text of the chosen subtitles, where there is one. */
  async text(): Promise<string | null> {
    const source = this.#selected.value?.source;
    return source && source.nativeTrackIndex === null ? this.#read(source) : null;
  }

  /** In place of another one of its name. */
  #offer(source: TarvixSubtitlesSource): SubtitleTrack {
    const track = { label: source.name ?? "", source };
    this.#external.value = [...this.#external.value.filter(({ label }) => label !== track.label), track];
    return track;
  }

  async #show(track: SubtitleTrack | null): Promise<boolean> {
    const choice = ++this.#choice;
    this.#selected.value = track;
    const index = track?.source.nativeTrackIndex ?? null;
    this.#playback.showSubtitles(index);
    if (track === null || index !== null) return true;
    const text = await this.#read(track.source).catch(() => "");
    if (choice !== this.#choice) return true;
    const cues = parseSubtitles(text);
    this.#playback.showSubtitles(cues);
    return cues.length > 0;
  }

  async #read(source: TarvixSubtitlesSource): Promise<string> {
    const { content, urls, headers } = source;
    const text =
      this.#texts.get(source) ??
      content ??
      (await readSubtitleFile(urls?.[0] ?? "", Object.fromEntries(headers ?? []))) ??
      "";
    this.#texts.set(source, text);
    return text;
  }
}

function trackOfEntry(
  { uri, language, label: name, selectedByDefault }: NativeSubtitleEntry,
  headers: Readonly<Record<string, string>>,
): SubtitleTrack {
  const label = subtitleTrackLabel({ label: name, language, forced: false }) ?? uri.split("/").at(-1)!;
  return {
    label,
    source: createSubtitlesSource({
      type: "network",
      name: name ?? label,
      urls: [uri],
      language: language ?? labelLanguage(name)?.language.code ?? null,
      headers: new Map(Object.entries(headers)),
      selectedByDefault,
    }),
  };
}
