import type shaka from "shaka-player/dist/shaka-player.compiled-es2021.js";
import { isRefusedStatus } from "../../../shared/refused_status.ts";
import type { CueSource } from "../../../shared/subtitles/cue_source.ts";
import { elementLoaded } from "../element_loaded.ts";
import { MediaError, Superseded } from "../media_error.ts";
import type { AudioChoice, Medium, Quality, QualityLimit, SubtitleChoice } from "../medium.ts";
import type { OnBroken, Presentation, StreamControls } from "../presentation.ts";
import { secondsAhead } from "../seconds_ahead.ts";
import { readClearKeys } from "./clear_keys.ts";
import { MissingSegments } from "./missing_segments.ts";
import { relayRequests, type StreamRequests } from "./relayed_requests.ts";
import { picturesOf, soundsOf } from "./renditions.ts";
import { errorOfStream } from "./stream_error.ts";
import { TextCues } from "./text_cues.ts";

export type StreamOptions = {
  video: HTMLVideoElement;
  /** The playlist's own. */
  address: string;
  mimeType: string;
  requests: StreamRequests;
  drm: Medium["drm"];
  bufferSeconds: number;
  onBroken: OnBroken;
  onRefused(status: number): void;
};

const segmentTimeoutMs = 60_000;
const playlistTimeoutMs = 20_000;
const nearlyEmptySeconds = 1;
const retrySeconds = 1;
/** In a row. A browser that holds nothing after so many won't play the stream this way. */
const lostSegments = 3;
/** What stays when another rendition takes over, so that the picture doesn't stop. */
const secondsKept = 4;

let library: Promise<typeof shaka> | null = null;
/** Of parts of streams that weren't whole yet, in bytes. */
let received = 0;

/** Fetches the player library; early, so that the first stream doesn't wait for it. */
export function loadStreamLibrary(): Promise<typeof shaka> {
  library ??= import("shaka-player/dist/shaka-player.compiled-es2021.js").then(
    ({ default: shaka }) => {
      shaka.polyfill.installAll();
      const { HttpFetchPlugin, NetworkingEngine } = shaka.net;
      const load: shaka.extern.SchemePlugin = (address, request, type, onProgress, ...others) => {
        const count: shaka.extern.ProgressUpdated = (ms, bytes, left) => {
          if (type === NetworkingEngine.RequestType.SEGMENT && left !== 0) received += bytes;
          onProgress(ms, bytes, left);
        };
        return HttpFetchPlugin.parse(address, request, type, count, ...others);
      };
      // Each request goes to the host in the end, but the library first looks at the address that a playlist has
      const schemes = HttpFetchPlugin.isSupported() ? ["file", "http", "https"] : ["file"];
      for (const scheme of schemes) NetworkingEngine.registerScheme(scheme, load, undefined, true);
      return shaka;
    },
    (error) => {
      library = null;
      throw error;
    },
  );
  return library;
}

/** HLS and DASH, from outside or made by the host. */
export class StreamPresentation implements Presentation, StreamControls {
  readonly stream = this;
  readonly #options: StreamOptions;
  readonly #cues = new TextCues();
  #player: shaka.Player | null = null;
  /** The buffer that another rendition was chosen for, until some of that has arrived. */
  #emptied: "audio" | "video" | null = null;
  #isClosed = false;

  constructor(options: StreamOptions) {
    this.#options = options;
  }

  async open(startMs: number): Promise<void> {
    const { video, address, mimeType, requests, onBroken, onRefused } = this.#options;
    const { Player, net, util } = await loadStreamLibrary();
    const player = new Player();
    this.#player = player;
    try {
      if (this.#isClosed) throw new Superseded();
      const networking = player.getNetworkingEngine()!;
      relayRequests(networking, net.NetworkingEngine.RequestType, requests);
      const missing = new MissingSegments(networking, util.Error.Code);
      player.configure(this.#configuration());
      player.addEventListener("downloadfailed", (event) => {
        const { httpResponseCode } = event as unknown as { httpResponseCode: number };
        if (isRefusedStatus(httpResponseCode)) onRefused(httpResponseCode);
      });
      await player.attach(video);
      const { promise: failure, reject: fail } = Promise.withResolvers<never>();
      failure.catch(() => {});
      let isOpen = false;
      player.addEventListener("error", (event) => {
        const { detail } = event as unknown as { detail: unknown };
        const { handled, category, severity } = detail as Partial<shaka.util.Error>;
        // Another rendition has taken over
        if (handled) return;
        if (missing.canPass(detail as Partial<shaka.util.Error>)) return void player.retryStreaming(0);
        const error = errorOfStream(detail, util.Error);
        if (!isOpen) return fail(detail);
        if (this.#isClosed || !(error instanceof MediaError)) return;
        // As long as there is something to see, the origin may come back
        const isOrigins = category === util.Error.Category.NETWORK;
        if (!isOrigins || secondsAhead(video) < nearlyEmptySeconds) return onBroken(error);
        player.retryStreaming(retrySeconds);
        // The library asks again for segments, but for a lost list of them only when a rendition is chosen
        const isLists = !missing.isSegments(detail as Partial<shaka.util.Error>);
        if (isLists && severity === util.Error.Severity.CRITICAL) this.#selectAgain();
      });
      let lost = 0;
      player.addEventListener("segmentappended", (event) => {
        const { contentType, isMuxed } = event as unknown as { contentType: string; isMuxed: boolean };
        // A sound that lies in the picture's own parts comes with them
        if (contentType === this.#emptied || (isMuxed && this.#emptied)) this.#adapt();
        if (contentType !== "video" || this.#isClosed) return;
        lost = player.getBufferedInfo().video.length > 0 ? 0 : lost + 1;
        if (lost !== lostSegments) return;
        const error = new MediaError("unsupported");
        if (isOpen) onBroken(error);
        else fail(error);
      });
      const start = startMs > 0 ? startMs / 1000 : null;
      player.addEventListener("canupdatestarttime", () => {
        // It would begin at its end, which counts as seen
        if (start !== null && !player.isLive() && start >= player.seekRange().end) player.updateStartTime(0);
        prepareTexts(player);
      });
      await player.load(address, start, mimeType);
      // The player is ready before the element knows the size of the picture
      await Promise.race([elementLoaded(video, "loadedmetadata"), failure]);
      isOpen = true;
    } catch (error) {
      throw errorOfStream(error, util.Error);
    }
  }

  async close(): Promise<void> {
    this.#isClosed = true;
    await this.#player?.destroy();
  }

  get isLive(): boolean {
    return this.#player?.isLive() ?? false;
  }

  get received(): number {
    return received;
  }

  get wallClockMs(): number | null {
    const time = this.#player?.getPlayheadTimeAsDate()?.getTime() ?? Number.NaN;
    return Number.isFinite(time) ? time : null;
  }

  limitQuality({ width, height, bitrate }: QualityLimit): void {
    const player = this.#player;
    if (!player) return;
    const [maxWidth, maxHeight, maxRate] = [width, height, bitrate].map((limit) => limit || Number.POSITIVE_INFINITY);
    const allowed = (track: shaka.extern.Track) =>
      (track.width ?? 0) <= maxWidth! && (track.height ?? 0) <= maxHeight! && this.#rateOf(track) <= maxRate!;
    const tracks = picturesOf(this.#tracks());
    const playing = tracks.find(({ active }) => active);
    const rates = this.#tracks().flatMap((track) => (allowed(track) ? [track.bandwidth] : []));
    const maxBandwidth = Math.max(maxRate!, ...rates);
    // From here on another rendition may count as the one that plays, though the buffer holds the one before
    player.configure({ abr: { restrictions: { maxWidth, maxHeight, maxBandwidth } } });
    const best = tracks.filter(allowed).sort((a, b) => b.bandwidth - a.bandwidth)[0];
    // What is buffered is too good: without this it would be a minute until the limit shows
    if (playing && best && !allowed(playing))
      this.#select(best, best.videoId === null ? "audio" : "video", secondsKept);
  }

  qualities(): Quality[] {
    return picturesOf(this.#tracks()).map((track) => {
      const { width, height, active } = track;
      return { width: width ?? 0, height: height ?? 0, bitrate: this.#rateOf(track), playing: active };
    });
  }

  audioTracks(): AudioChoice[] {
    return soundsOf(this.#tracks()).map(({ track, active }, index) => {
      return { index, label: track.label, language: languageOf(track), selected: active };
    });
  }

  selectAudio(index: number): void {
    const sound = soundsOf(this.#tracks())[index];
    if (sound && !sound.active) this.#select(sound.track, "audio", 0);
  }

  subtitleTracks(): SubtitleChoice[] {
    return this.#texts().map((track, index) => {
      const { label, codecs, mimeType, forced } = track;
      return { index, label, language: languageOf(track), codec: codecs, mimeType, bitmap: false, forced };
    });
  }

  subtitles(index: number): CueSource {
    this.#player?.selectTextTrack(this.#texts()[index] ?? null);
    return this.#cues;
  }

  /** From now on the renditions that go with this one are played, the best that the line allows. */
  #select(track: shaka.extern.Track, changed: "audio" | "video", keptSeconds: number): void {
    this.#player?.configure({ abr: { enabled: false } });
    this.#player?.selectVariantTrack(track, true, keptSeconds);
    // The library never fills a buffer again that gets yet another rendition while it is being emptied
    this.#emptied = changed;
  }

  /** Keeps what is buffered. */
  #selectAgain(): void {
    const playing = this.#tracks().find(({ active }) => active);
    if (playing) this.#select(playing, playing.videoId === null ? "audio" : "video", Number.POSITIVE_INFINITY);
  }

  #adapt(): void {
    this.#emptied = null;
    this.#player?.configure({ abr: { enabled: true } });
  }

  /** As the playlist tells it: in DASH, that of the picture alone. */
  #rateOf({ videoBandwidth, bandwidth }: shaka.extern.Track): number {
    return (this.#player?.getManifestType() === "DASH" && videoBandwidth) || bandwidth;
  }

  #tracks(): shaka.extern.Track[] {
    return this.#player?.getVariantTracks() ?? [];
  }

  #texts(): shaka.extern.TextTrack[] {
    return (this.#player?.getTextTracks() ?? []).toSorted((a, b) => a.id - b.id);
  }

  #configuration() {
    const { drm, bufferSeconds } = this.#options;
    const retries = { maxAttempts: 3, baseDelay: 500, connectionTimeout: 0, stallTimeout: 0 };
    const licences = drm?.licenceUrl ? { "com.widevine.alpha": drm.licenceUrl, "org.w3.clearkey": drm.licenceUrl } : {};
    return {
      textDisplayFactory: (_player: shaka.Player) => this.#cues,
      manifest: { retryParameters: { ...retries, timeout: playlistTimeoutMs } },
      streaming: {
        bufferingGoal: bufferSeconds,
        retryParameters: { ...retries, timeout: segmentTimeoutMs },
      },
      drm: drm?.clearKey ? { clearKeys: readClearKeys(drm.clearKey) } : { servers: licences },
    };
  }
}

/**
 * The library learns from arriving pictures when the lines of an HLS subtitle are due, but only once it has had a subtitle.
 * So it gets one before the first picture, and loses it again before anything of it is fetched.
 */
function prepareTexts(player: shaka.Player): void {
  const text = player.getTextTracks().find(({ mimeType }) => !mimeType?.startsWith("application/cea"));
  if (!text) return;
  const { language, roles, forced } = text;
  player.configure({ preferredText: [{ language, role: roles[0] ?? "", forced }] });
  player.addEventListener("loaded", () => player.selectTextTrack(null), { once: true });
}

function languageOf({ originalLanguage, language }: { originalLanguage: string | null; language: string }) {
  const known = originalLanguage || language;
  return known === "und" || known === "" ? null : known;
}
