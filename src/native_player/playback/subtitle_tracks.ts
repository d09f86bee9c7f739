import { type ReadonlySignal, signal } from "@preact/signals";
import type { SubtitleChoice } from "../../browser_platform/media_engine/medium.ts";
import type { Preferences } from "../../platform/preferences.ts";
import { sameLanguage, subtitleTrackLabel } from "../../player/controls/language_names.ts";
import { readSubtitleFile } from "../../player/subtitles/read_subtitle_file.ts";
import { labelLanguage } from "../../player/tracks/track_labels.ts";
import type { AddedSubtitle } from "../../shared/channels/native_player.ts";
import type { NativePlayerLaunch } from "../../shared/native_player.ts";
import { parseSubtitles } from "../../shared/subtitles/parse_subtitles.ts";
import { type SubtitleStyle, standardStyle } from "../../ui_kit/index.ts";
import type { Playback } from "./native_playback.ts";

/** One line of the list of subtitles. */
export type SubtitleTrack = {
  label: string;
  language: string | null;
  /** A track inside the medium, or a text of its own. */
  source: number | SubtitleText;
};

/** Read when it is first wanted. */
type SubtitleText = { uri: string | null; headers: Readonly<Record<string, string>>; content: string | null };

/** The language that the viewer chose last, for whatever plays next; "": none. */
const languageKey = "native_player.subtitle_language";
const smallest = 10;
const largest = 48;

type SubtitledPlayback = Pick<Playback, "embeddedSubtitles" | "showSubtitles" | "setSubtitleDelay">;

/** The subtitles that can be chosen, the chosen one, and how it looks. */
export class SubtitleTracks {
  readonly #playback: SubtitledPlayback;
  readonly #preferences: Preferences;
  readonly #external = signal<readonly SubtitleTrack[]>([]);
  readonly #selected = signal<SubtitleTrack | null>(null);
  readonly #style = signal(standardStyle);
  readonly #delayMs = signal(0);
  #hasEmbedded = true;
  #choice = 0;
  #defaultIndex = -1;

  readonly selected: ReadonlySignal<SubtitleTrack | null> = this.#selected;
  readonly style: ReadonlySignal<SubtitleStyle> = this.#style;
  readonly delayMs: ReadonlySignal<number> = this.#delayMs;

  constructor(playback: SubtitledPlayback, preferences: Preferences) {
    this.#playback = playback;
    this.#preferences = preferences;
  }

  get tracks(): readonly SubtitleTrack[] {
    const embedded = this.#hasEmbedded ? this.#playback.embeddedSubtitles.value : [];
    return [...this.#external.value, ...embedded.map(trackOf)];
  }

  /** For a new medium. Its headers also go with its subtitles. */
  reset({ subtitles: entries, headers, embeddedSubtitles }: NativePlayerLaunch): void {
    this.#choice++;
    this.#hasEmbedded = embeddedSubtitles;
    this.#selected.value = null;
    this.#delayMs.value = 0;
    this.#playback.setSubtitleDelay(0);
    this.#external.value = entries.map(({ uri, language, label }) => ({
      label: subtitleTrackLabel({ label, language, forced: false }) ?? uri.split("/").at(-1)!,
      language: language ?? labelLanguage(label)?.language.code ?? null,
      source: { uri, headers, content: null },
    }));
    this.#defaultIndex = entries.findIndex((entry) => entry.selectedByDefault);
  }

  /** Once the tracks inside the medium are known: the viewer's last choice, else the one meant to show. */
  async selectFirst(): Promise<void> {
    if (this.#selected.value) return;
    const choice = this.#choice;
    const wanted = await this.#preferences.getString(languageKey);
    if (wanted === "" || choice !== this.#choice) return;
    const known = this.tracks.find((track) => sameLanguage(track.language, wanted));
    const first = known ?? this.#external.value[this.#defaultIndex];
    if (first) await this.#show(first);
  }

  /** Null: none. False: there was nothing in it to show. */
  async select(track: SubtitleTrack | null): Promise<boolean> {
    const language = track ? track.language : "";
    if (language === null) void this.#preferences.remove(languageKey);
    else void this.#preferences.setString(languageKey, language);
    return this.#show(track);
  }

  async add({ label, language, content, uri }: AddedSubtitle): Promise<boolean> {
    const source = { uri: uri ?? null, headers: {}, content: content ?? null };
    const track: SubtitleTrack = { label, language: language ?? null, source };
    this.#external.value = [...this.#external.value.filter((other) => other.label !== label), track];
    return this.select(track);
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
    return typeof source === "object" ? this.#read(source) : null;
  }

  async #show(track: SubtitleTrack | null): Promise<boolean> {
    const choice = ++this.#choice;
    this.#selected.value = track;
    if (track === null || typeof track.source === "number") {
      this.#playback.showSubtitles(track ? (track.source as number) : null);
      return true;
    }
    this.#playback.showSubtitles(null);
    const text = await this.#read(track.source).catch(() => "");
    if (choice !== this.#choice) return true;
    const cues = parseSubtitles(text);
    this.#playback.showSubtitles(cues);
    return cues.length > 0;
  }

  async #read(source: SubtitleText): Promise<string> {
    source.content ??= await readSubtitleFile(source.uri ?? "", source.headers);
    return source.content ?? "";
  }
}

function trackOf(track: SubtitleChoice): SubtitleTrack {
  const { index, language } = track;
  return { label: subtitleTrackLabel(track) ?? String(index + 1), language, source: index };
}
