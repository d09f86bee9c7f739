import type { InfoMedia } from "../../content_engine/options/info_media.ts";
import { isTorrentSource } from "../../content_engine/options/option_facts.ts";
import type { WatchedMedium } from "../title/watched_medium.ts";
import type { StartDeadline } from "./start_deadline.ts";

/** "late": given up, but it may still start as long as nothing else does. */
export type AttemptState = "starting" | "playing" | "late" | "failed";

/** One try to play one option. */
export class Attempt {
  readonly #wanted = new AbortController();
  /** With its present address. */
  option: InfoMedia;
  /** The option's place among those of the title. */
  readonly index: number;
  /** Not the viewer's own choice among the options. */
  readonly isAutomatic: boolean;
  readonly medium: WatchedMedium;
  state: AttemptState = "starting";
  deadline: StartDeadline | null = null;

  constructor(given: Pick<Attempt, "option" | "index" | "isAutomatic" | "medium">) {
    this.option = given.option;
    this.index = given.index;
    this.isAutomatic = given.isAutomatic;
    this.medium = given.medium;
  }

  /** Aborted when nobody waits for the start any more. */
  get signal(): AbortSignal {
    return this.#wanted.signal;
  }

  /** Another option may follow by itself. Torrents are waited for. */
  get autoAdvance(): boolean {
    return this.isAutomatic && !isTorrentSource(this.option);
  }

  get hasFailed(): boolean {
    return this.state === "late" || this.state === "failed";
  }

  stopWaiting(): void {
    this.deadline?.stop();
    this.#wanted.abort();
  }
}
