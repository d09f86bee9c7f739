/*
 * Takes one medium from its registration with the host into the video element, changing from one
 * way of opening to another when the browser fails. `open` first tries the format that the address
 * suggests, then follows the host's answer to `prepare`. `#mustConvert` and `#mustEncode` record
 * what has failed; they are never taken back, so the attempts come to an end. Tracks are read from
 * `#info` once the host has described a file, otherwise from the stream. Since `close` may come
 * during a wait, the steps look at `closed` before they go on.
 */
import type { MediaInfo } from "../../shared/media_service/index.ts";
import { dashType, hlsType } from "../../shared/playlist_types.ts";
import type { CueSource } from "../../shared/subtitles/cue_source.ts";
import { StreamPresentation } from "./adaptive/stream_presentation.ts";
import { ConvertedPresentation } from "./converted_presentation.ts";
import { elementLoaded } from "./element_loaded.ts";
import { FilePresentation } from "./file_presentation.ts";
import { errorOfCall, errorOfFault, MediaError, Superseded } from "./media_error.ts";
import { type MediaServiceClient, sourceKind } from "./media_service_client.ts";
import type { AudioChoice, Medium, SubtitleChoice } from "./medium.ts";
import { playableCodecs, playsCodec } from "./playable_codecs.ts";
import type { OnBroken, Presentation } from "./presentation.ts";
import { cuesOfFile } from "./subtitles/cues_of_file.ts";
import { SupplyWatch } from "./supply_watch.ts";
import { labelOfTrack } from "./track_label.ts";

export type OpenMediumOptions = {
  service: MediaServiceClient;
  video: HTMLVideoElement;
  medium: Medium;
  bufferSeconds: number;
  /** As `beginning` said when the same medium was opened before. */
  beginning: string | undefined;
  onBroken: OnBroken;
  onRefused(status: number): void;
  /** It plays, or will as soon as it can. */
  isToPlay(): boolean;
  /** There is sound, but nothing can decode it. */
  onSilent(): void;
  /** The medium needs another way into the element than the one it was opened in; `open` does it. */
  onUnfit(): Promise<void>;
};

/**
 * Endings that are tried in the browser before the host is asked; whether it really plays them
 * shows only on opening.
 */
const browserFiles = /^(mp4|m4v|webm|mp3|m4a|aac|ogg|oga|opus|flac|wav)$/;

let lastOwner = 0;

/** A medium from its registration with the host to its release. */
export class OpenMedium {
  readonly #options: OpenMediumOptions;
  /**
   * Numbered, so that a release names the registrations of this instance and not those of another.
   */
  readonly #owner = `medium ${++lastOwner}`;
  readonly #stopHearing: () => void;
  #medium: Medium;
  /**
   * Null until the first registration; later openings reuse it, and a new registration in `renew`
   * replaces it.
   */
  #token: string | null = null;
  #path = "";
  #presentation: Presentation | null = null;
  /** Set once the host has looked into a file. */
  #info: MediaInfo | null = null;
  /**
   * Set when a file already plays while the host has yet to look into it. The track methods wait
   * for it.
   */
  #inspection: Promise<void> | null = null;
  #beginning: string | undefined;
  #mustConvert = false;
  /** The browser takes nothing as it is. */
  #mustEncode = false;
  #audioIndex: number | null = null;
  #supply: SupplyWatch | null = null;
  /**
   * False during each opening, also a repeated one, whereas `#wasOpen` stays true after the first
   * success.
   */
  #isOpen = false;
  #wasOpen = false;
  readonly #closed = new AbortController();

  constructor(options: OpenMediumOptions) {
    this.#options = options;
    this.#medium = options.medium;
    this.#beginning = options.beginning;
    this.#stopHearing = options.service.onRefusal(({ token, status }) => {
      // The listener isn't bound to one medium, so the token has to pick out the refusals that
      // concern this one.
      if (token === this.#token && !this.closed.aborted) options.onRefused(status);
    });
  }

  get presentation(): Presentation | null {
    return this.#presentation;
  }

  /** Aborted by `close`. */
  get closed(): AbortSignal {
    return this.#closed.signal;
  }

  get address(): string {
    return this.#medium.url;
  }

  get info(): MediaInfo | null {
    return this.#info;
  }

  /** What it began with when it was first opened, if it tells no length. */
  get beginning(): string | undefined {
    return this.#beginning;
  }

  /** Brings the medium into the element, also again. */
  async open(startMs: number): Promise<void> {
    this.#isOpen = false;
    await this.#openSomehow(startMs);
    this.#isOpen = true;
    this.#wasOpen = true;
  }

  /**
   * Calls itself again after a failure that `canChange` can answer. For example, "unsupported"
   * turns on conversion; if the converted medium is "damaged", the next round also turns on
   * encoding; a further failure is thrown.
   */
  async #openSomehow(startMs: number): Promise<void> {
    await this.#closePresentation();
    try {
      if (this.#token === null) await this.#register();
      // A forced conversion needs the host in any case, and a known beginning can only be compared
      // with the host's answer, so both skip the guess from the address.
      const format = this.#mustConvert || this.#beginning ? null : expectedFormat(this.#medium);
      if (format !== null && (await this.#tryAs(format, startMs))) return;
      await this.#openPrepared(startMs);
    } catch (error) {
      // After `close` the caller gets `Superseded`, whatever the interrupted step reported.
      this.#throwIfClosed();
      const told = errorOfCall(error);
      if (!(told instanceof MediaError) || !(await this.canChange(told))) throw told;
      await this.#openSomehow(startMs);
    }
  }

  /** Whether `open` will give the browser something else than what it has just failed at. */
  async canChange({ failure }: MediaError): Promise<boolean> {
    // "unsupported" counts only until conversion is on; "damaged" counts after that too, as
    // encoding is still left.
    const isBrowsersFault = failure === "damaged" || (failure === "unsupported" && !this.#mustConvert);
    // `fault` comes last because it asks the host; the other conditions are known here.
    if (!isBrowsersFault || this.#mustEncode || this.#medium.drm || (await this.fault()) !== null) return false;
    // From now on `#preparation` sends an empty list of codecs, so the host can't count on the
    // browser for any of them.
    this.#mustEncode = failure === "damaged";
    this.#mustConvert = true;
    return true;
  }

  async close(): Promise<void> {
    // A second call returns at once, without waiting for the first to finish.
    if (this.closed.aborted) return;
    // Comes before the waits, so that an opening under way stops at its next check instead of
    // presenting something.
    this.#closed.abort();
    this.#supply?.close();
    this.#stopHearing();
    await Promise.all([
      this.#closePresentation(),
      // Without a connection there is nothing left to free
      this.#options.service.call("release", { owner: this.#owner }).catch(() => {}),
    ]);
  }

  /** The origin's part in a failure, which the browser doesn't know. */
  async fault(): Promise<MediaError | null> {
    if (this.#token === null) return null;
    // A failed call counts like an answer without a fault: the caller then goes by the browser's
    // own error.
    const code = await this.#options.service.call("fault", { token: this.#token }).catch(() => null);
    const error = code === null ? null : errorOfFault(code);
    return error instanceof MediaError ? error : null;
  }

  /** "applied: again" asks for `open`, since a playlist names its parts anew. */
  async renew(url: string, headers: Readonly<Record<string, string>>): Promise<string> {
    const { service } = this.#options;
    if (this.#token === null) return "failed";
    const isSame = url === this.#medium.url;
    // Compared as text, so the same headers in another order count as changed.
    if (isSame && JSON.stringify(headers) === JSON.stringify(this.#medium.headers ?? {})) return "unchanged";
    if (this.#info === null ? this.#presentation?.stream != null : isPlaylist(this.#info)) {
      this.#medium = { ...this.#medium, url, headers };
      // `#openPlaylist` hands over a function that reads the headers from `#medium`, so new
      // headers alone need no new opening.
      if (isSame) return "applied";
      await this.#register();
      return "applied: again";
    }
    const outcome = await service.call("renew", { token: this.#token, url, headers: { ...headers } });
    // The old address and headers stay in place unless the host has taken the new ones.
    if (outcome === "applied") this.#medium = { ...this.#medium, url, headers };
    return outcome;
  }

  async audioTracks(): Promise<AudioChoice[]> {
    // Before the inspection ends, `#info` is null and a file would seem to have no tracks at all.
    await this.#inspection;
    if (!this.#info) return this.#presentation?.stream?.audioTracks() ?? [];
    const chosen = this.#chosenAudio();
    return this.#info.audio.map((track) => {
      const { index, language } = track;
      return { index, label: labelOfTrack(track), language, selected: index === chosen };
    });
  }

  #chosenAudio(): number {
    // Without a default track `findIndex` gives -1, which the next line raises to 0, the first
    // track.
    const first = this.#info?.audio.findIndex((track) => track.default) ?? 0;
    return this.#audioIndex ?? Math.max(0, first);
  }

  async selectAudio(index: number): Promise<void> {
    await this.#inspection;
    const presentation = this.#presentation;
    if (this.#info && this.#info.audio[index] === undefined) return;
    // Noted before anything else, because the opening that `onUnfit` brings about reads it to
    // begin with the right sound.
    this.#audioIndex = index;
    if (presentation?.stream) {
      presentation.stream.selectAudio(index);
    } else if (presentation instanceof ConvertedPresentation) {
      presentation.selectAudio(index);
    } else if (this.#info && this.#info.audio.length > 1) {
      // The browser plays only the first sound of a file
      this.#mustConvert = true;
      await this.#options.onUnfit();
    }
  }

  async subtitleTracks(): Promise<SubtitleChoice[]> {
    await this.#inspection;
    if (!this.#info) return this.#presentation?.stream?.subtitleTracks() ?? [];
    return this.#info.subtitles.map((track) => {
      const { index, language, codec, mimeType, bitmap, forced } = track;
      return { index, label: labelOfTrack(track), language, codec, mimeType, bitmap, forced };
    });
  }

  subtitles(index: number): CueSource | null {
    if (this.#info && this.#token) return cuesOfFile(this.#options.service, this.#token, index);
    return this.#presentation?.stream?.subtitles(index) ?? null;
  }

  async thumbnail(positionMs: number, width: number): Promise<Uint8Array | null> {
    await this.#inspection;
    if (!this.#info || this.#token === null) return null;
    return this.#options.service.call("thumbnail", { token: this.#token, positionMs, width }).catch(() => null);
  }

  /** Ends when the host has looked into a file; at once for a stream. */
  async inspected(): Promise<MediaInfo | null> {
    await this.#inspection;
    return this.#info;
  }

  async #register(): Promise<void> {
    const { url, headers = {}, format, extension } = this.#medium;
    // A stated format goes before the extension, and "other" says nothing: "hls" with "ts" gives
    // "hls", "other" with "ts" gives "ts".
    const contentHint = format && format !== "other" ? format : (extension ?? null);
    const { token, path } = await this.#options.service.call("register", {
      owner: this.#owner,
      isMedium: true,
      source: { url, kind: sourceKind(url), headers: { ...headers }, ...(contentHint === null ? {} : { contentHint }) },
    });
    this.#token = token;
    this.#path = path;
    // Closed meanwhile: the release may have come before the registration
    if (this.closed.aborted) await this.#options.service.call("release", { owner: this.#owner }).catch(() => {});
    this.#throwIfClosed();
    // `??=` keeps the running watch when `renew` registers a second time.
    if (sourceKind(url) === "network") this.#supply ??= this.#watchSupply();
  }

  #watchSupply(): SupplyWatch {
    const { service, video, bufferSeconds, isToPlay } = this.#options;
    return new SupplyWatch({
      video,
      bufferSeconds,
      way: () => {
        if (!this.#isOpen) return null;
        // Channels and radios may come as one file without an end
        if (this.#presentation?.stream?.isLive || video.duration === Number.POSITIVE_INFINITY) return "live";
        // A converted medium counts as a stream, even if its source is a single file.
        return this.#presentation instanceof FilePresentation ? "file" : "stream";
      },
      // Until the first opening succeeds, data is wanted whatever `isToPlay` says.
      isWanted: () => !this.#wasOpen || isToPlay(),
      tell: (supply) => service.call("supply", { owner: this.#owner, address: this.address, supply }),
    });
  }

  /** False: it is something else than it seemed. */
  async #tryAs(format: "hls" | "dash" | "file", startMs: number): Promise<boolean> {
    try {
      if (format === "file") await this.#openFile(startMs);
      else await this.#openPlaylist(format === "hls" ? hlsType : dashType, startMs);
      return true;
    } catch (error) {
      this.#throwIfClosed();
      const fault = await this.fault();
      // Another format would read from the same origin, so its fault ends the attempt here.
      if (fault) throw fault;
      const mayBeOther = error instanceof MediaError && ["damaged", "not_media", "unsupported"].includes(error.failure);
      if (!mayBeOther || this.#medium.drm) throw error;
      // It is a playlist, but of something that this browser can't decode
      if (format !== "file" && error.failure !== "not_media") this.#mustConvert = true;
      // Sends `#openSomehow` on to `#openPrepared`, where the host's answer decides instead of the
      // address.
      return false;
    }
  }

  async #openPrepared(startMs: number): Promise<void> {
    const { service } = this.#options;
    const prepared = await service.call("prepare", { token: this.#token!, options: this.#preparation() });
    this.#throwIfClosed();
    // A playlist for the browser leaves before `#learn`, so its tracks are asked of the stream and
    // not of `#info`.
    if (prepared.mode === "direct" && isPlaylist(prepared.media)) {
      return this.#openPlaylist(prepared.mimeType, startMs);
    }
    this.#learn(prepared.media);
    const { durationMs, media } = prepared;
    // Of a broadcast there is only the present
    const hasStart = durationMs > 0 ? startMs < durationMs : media.beginning === this.#beginning;
    // With a length of 60000, a start at 70000 becomes 0. Without a length the start holds only if
    // the beginning matches the remembered one, which `#learn` has just filled in on a first
    // opening.
    const placeMs = hasStart ? startMs : 0;
    if (prepared.mode === "direct") return this.#openFile(placeMs);
    // The host may choose conversion unasked; noting it makes later openings skip the guess from
    // the address.
    this.#mustConvert = true;
    const { video, bufferSeconds, onBroken, onSilent } = this.#options;
    await this.#present(
      new ConvertedPresentation({
        video,
        bufferSeconds,
        onBroken,
        path: prepared.path,
        durationMs,
        audioIndex: this.#chosenAudio(),
        onSilent,
      }),
      placeMs,
    );
  }

  #learn(media: MediaInfo): void {
    this.#info = media;
    // Keeps the first beginning, so that a broadcast opened again is recognised by a different
    // one.
    this.#beginning ??= media.beginning;
  }

  async #openFile(startMs: number): Promise<void> {
    const { video, onBroken } = this.#options;
    await this.#present(new FilePresentation(video, this.#path, onBroken), startMs);
    // Coming from `#openPrepared`, the file has been described already and needs no inspection.
    if (this.#info !== null) return;
    // Sound without a picture, or a picture that this browser can't decode: only the host knows
    // Recordings often don't tell their length either, and can't be sought in then
    if (video.videoWidth === 0 || !Number.isFinite(video.duration)) await this.#inspect();
    else this.#inspection = elementLoaded(video, "loadeddata").then(() => this.#inspect());
    // The error makes `#tryAs` give up, and `#openPrepared` then asks with `convert` on.
    if (this.#mustConvert) throw new MediaError("unsupported");
  }

  async #openPlaylist(mimeType: string, startMs: number): Promise<void> {
    const { service } = this.#options;
    const { url, drm } = this.#medium;
    const requests = {
      service,
      owner: this.#owner,
      kind: sourceKind(url),
      headers: () => this.#medium.headers ?? {},
      licenceHeaders: drm?.headers ?? {},
    };
    await this.#present(
      new StreamPresentation({ ...this.#streamOptions(), address: url, mimeType, requests }),
      startMs,
    );
    // Each opening makes a new stream, which knows nothing of an earlier choice.
    if (this.#audioIndex !== null) this.#presentation?.stream?.selectAudio(this.#audioIndex);
    // Pictures that the browser can't decode may be left out without a word
    if (this.#options.video.videoWidth === 0 && !drm) void this.#lookForPictures();
  }

  async #lookForPictures(): Promise<void> {
    const prepare = (convert: boolean) =>
      this.#options.service.call("prepare", { token: this.#token!, options: { ...this.#preparation(), convert } });
    const found = await prepare(true).catch(() => null);
    // If conversion was turned on during the wait, somebody else sees to the opening, and
    // `onUnfit` would cause another.
    if (this.closed.aborted || this.#mustConvert) return;
    // There is no picture to gain, so the request is repeated with conversion off; playing goes on
    // even if that fails.
    if (found === null || found.media.video.length === 0) return void prepare(false).catch(() => {});
    this.#mustConvert = true;
    await this.#options.onUnfit();
  }

  async #present(presentation: Presentation, startMs: number): Promise<void> {
    await this.#closePresentation();
    // Closing the old presentation takes time; without this check a new one could open after
    // `close` had already looked for it.
    this.#throwIfClosed();
    // Stored before it opens, so that `close` can end it in the middle of opening.
    this.#presentation = presentation;
    await presentation.open(startMs);
  }

  async #closePresentation(): Promise<void> {
    const presentation = this.#presentation;
    // Cleared before the wait, so that overlapping calls don't close the same presentation twice.
    this.#presentation = null;
    await presentation?.close();
  }

  /** What the browser opened by itself may still hold sounds that it can't decode. */
  async #inspect(): Promise<void> {
    const options = this.#preparation();
    const prepared = await this.#options.service.call("prepare", { token: this.#token!, options }).catch(() => null);
    // Without an answer the file goes on as the browser opened it.
    if (this.closed.aborted || prepared === null) return;
    const { video, audio } = prepared.media;
    this.#learn(prepared.media);
    const first = [video[0], audio[0]].filter((track) => track !== undefined);
    const hasHiddenLength = prepared.durationMs > 0 && !Number.isFinite(this.#options.video.duration);
    // With no tracks `every` is true, so the file stays as it is unless the host found a length
    // that the element lacks.
    if (first.every(({ codec }) => playsCodec(codec)) && !hasHiddenLength) return;
    this.#mustConvert = true;
    // With `#inspection` set the file is already open and must be opened anew; otherwise
    // `#openFile` is still waiting and throws by itself.
    if (this.#inspection) void this.#options.onUnfit();
  }

  #preparation() {
    return { canPlay: this.#mustEncode ? [] : playableCodecs(), convert: this.#mustConvert };
  }

  #streamOptions() {
    const { video, bufferSeconds, onBroken, onRefused } = this.#options;
    return { video, bufferSeconds, onBroken, onRefused, drm: this.#medium.drm };
  }

  #throwIfClosed(): void {
    if (this.closed.aborted) throw new Superseded();
  }
}

function isPlaylist({ container }: MediaInfo): boolean {
  return container === "hls" || container === "dash";
}

function expectedFormat({ url, format, extension }: Medium): "hls" | "dash" | "file" | null {
  if (format === "hls" || format === "dash") return format;
  const path = url.split(/[?#]/)[0]!;
  // An empty extension is passed over too. Of "film.MP4?part=a.ts" the query is gone by now, and
  // "mp4" is left, which gives "file".
  const ending = (extension || /\.(\w+)$/.exec(path)?.[1] || "").toLowerCase();
  if (ending === "m3u8") return "hls";
  if (ending === "mpd") return "dash";
  // Null leaves the decision to the host's `prepare`.
  return browserFiles.test(ending) ? "file" : null;
}
