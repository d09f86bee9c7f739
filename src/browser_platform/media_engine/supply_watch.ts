import { LookAhead } from "../../shared/look_ahead.ts";
import type { FilmSupply } from "../../shared/media_service/index.ts";
import { secondsAhead } from "./seconds_ahead.ts";

export type SupplyOptions = {
  video: HTMLVideoElement;
  bufferSeconds: number;
  /** How the film is brought into the element; null while it is being opened. */
  way(): "file" | "stream" | "live" | null;
  /** The film plays, or will as soon as it can. */
  isWanted(): boolean;
  tell(supply: FilmSupply): Promise<unknown>;
};

/** What is fetched ahead goes a little up and down around its goal. */
const fullShare = 0.9;
const lookEveryMs = 500;
const repeatMs = 5000;
/** Of a live stream there is hardly more. */
const liveSeconds = 2;
/** A browser that took nothing more for so long is full, if it holds this much. */
const fullAfterMs = 15_000;
const leastFullSeconds = 10;
/** The last part of a film may be a little shorter than its length says. */
const endSeconds = 0.5;

/** Tells how much of a film from the web is in hand, for as long as it is open. */
export class SupplyWatch {
  readonly #options: SupplyOptions;
  readonly #lookAhead = new LookAhead();
  readonly #timer: number;
  /** What counts as full, in seconds: browsers may hold less than they are to. */
  #goal: number;
  #most = { seconds: 0, at: performance.now() };
  #rests = false;
  #told: { supply: FilmSupply; at: number } | null = null;
  #isTelling = false;

  constructor(options: SupplyOptions) {
    this.#options = options;
    this.#goal = options.bufferSeconds * fullShare;
    this.#timer = window.setInterval(() => void this.#look(), lookEveryMs);
    void this.#look();
  }

  close(): void {
    clearInterval(this.#timer);
  }

  async #look(): Promise<void> {
    const supply = this.#supply();
    const now = performance.now();
    const isNews = supply !== this.#told?.supply || (supply !== "resting" && now - this.#told.at > repeatMs);
    if (!isNews || this.#isTelling) return;
    this.#told = { supply, at: now };
    this.#isTelling = true;
    await this.#options.tell(supply).catch(() => {});
    this.#isTelling = false;
  }

  #supply(): FilmSupply {
    const rested = this.#rests;
    this.#rests = !this.#options.isWanted();
    // Between its opening and its start a film rests for a moment
    if (this.#rests) return rested ? "resting" : (this.#told?.supply ?? "short");
    return this.#lookAhead.isShort(this.#share()) ? "short" : "full";
  }

  #share(): number {
    const { video, way } = this.#options;
    const kind = way();
    if (kind === null) return 0;
    const ahead = secondsAhead(video);
    if (kind === "live") return ahead / liveSeconds;
    if (ahead > 0 && ahead >= video.duration - video.currentTime - endSeconds) return 1;
    const isIdle = kind === "file" && video.networkState === HTMLMediaElement.NETWORK_IDLE;
    if (ahead > 0 && (isIdle || this.#hasStopped(ahead))) this.#goal = Math.min(this.#goal, ahead);
    return ahead / this.#goal;
  }

  #hasStopped(ahead: number): boolean {
    const now = performance.now();
    // While others use the line, less comes for another reason
    const isAlone = this.#told?.supply === "short";
    if (!isAlone || ahead > this.#most.seconds || ahead < leastFullSeconds) this.#most = { seconds: ahead, at: now };
    return now - this.#most.at > fullAfterMs;
  }
}
