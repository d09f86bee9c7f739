/*
 * Carries the state of the line over the message channel between the host and a process it
 * started. In the host, lendLine emits the process's news again on its own originNews, passes on
 * each change of the download turns and answers questions. In the process, LentLine sends that
 * news, keeps a copy of the turns and matches answers to its questions by number. Both ends leave
 * alone messages that isAboutLine does not recognise, so the channel can carry others.
 */
import type { ChildProcess } from "node:child_process";
import type { DownloadWait } from "../../src/shared/downloads/download_wait.ts";
import type { LineWatch } from "../../src/shared/line_watch.ts";
import { DownloadTurns } from "./download_turns.ts";
import { originNews } from "./origin_news.ts";

/* The host alone knows the line. Its processes tell it what they hear from outside, and ask it. */

type ToLender =
  | { readonly line: "answered"; readonly address: string; readonly ip: string }
  | { readonly line: "failed"; readonly address: string; readonly isCut: boolean }
  | { readonly line: "passedOn"; readonly address: string }
  | { readonly line: "isGone"; readonly id: number; readonly address: string | null }
  | { readonly line: "back"; readonly id: number }
  | { readonly line: "turns" };

type FromLender =
  | { readonly lineAnswer: number; readonly isGone: boolean }
  /** Told at first, and whenever it changes. */
  | { readonly line: "turns"; readonly waitsFor: DownloadWait | null };

/** An answer from the same host says nothing new for so long. */
const newsMs = 2000;

/** Answers a process that uses a `LentLine`. */
export function lendLine(line: LineWatch, turns: DownloadTurns, borrower: ChildProcess): void {
  // Ends what was begun for this process when it exits: the listener on the turns and a wait in
  // line.back().
  const gone = new AbortController();
  borrower.once("exit", () => gone.abort());
  // The process can go away between the check and the sending. With a callback, Node hands it the
  // error instead of emitting an "error" event on the child.
  const send = (message: FromLender) => borrower.connected && borrower.send(message, () => {});
  const tellTurns = () => send({ line: "turns", waitsFor: turns.waitsFor });
  borrower.on("message", async (message: object) => {
    if (!isAboutLine(message)) return;
    const told = message as ToLender;
    if (told.line === "answered") originNews.emit("answered", new URL(told.address), told.ip);
    else if (told.line === "failed") originNews.emit("failed", new URL(told.address), told.isCut);
    else if (told.line === "passedOn") originNews.emit("passedOn", new URL(told.address));
    else if (told.line === "turns") {
      // Listening begins in the same step as the first telling, so no change is lost between them.
      gone.signal.addEventListener("abort", turns.onChange(tellTurns));
      tellTurns();
    } else {
      // Other messages are handled during these waits, so answers can leave in another order than
      // the questions came; the id sorts that out. For "back", isGone stays false and the arrival
      // of the answer is what counts.
      const isGone = told.line === "isGone" && (await line.isGone(told.address));
      if (told.line === "back") await line.back(gone.signal).catch(() => {});
      send({ lineAnswer: told.id, isGone });
    }
  });
}

/** Whether a message between the host and one of its processes belongs here. */
export function isAboutLine(message: unknown): boolean {
  return typeof message === "object" && message !== null && ("line" in message || "lineAnswer" in message);
}

/** The host's line, for a process that it started. */
export class LentLine implements LineWatch {
  /**
   * Set from the host's messages alone. Until the first one arrives it is null, which lets
   * downloads run.
   */
  readonly turns = new DownloadTurns();
  /**
   * What waits for an answer, by the id of its question; removed when the answer has come.
   */
  readonly #answers = new Map<number, (isGone: boolean) => void>();
  /**
   * When an answer of each origin was last passed on, by performance.now().
   */
  readonly #toldAt = new Map<string, number>();
  #lastId = 0;

  constructor() {
    process.on("message", (message: unknown) => {
      if (!isAboutLine(message)) return;
      const told = message as FromLender;
      if ("line" in told) {
        this.turns.waitsFor = told.waitsFor;
        return;
      }
      this.#answers.get(told.lineAnswer)?.(told.isGone);
      this.#answers.delete(told.lineAnswer);
    });
    // Sent after the listener above is in place, so that the reply finds it.
    this.#send({ line: "turns" });
    originNews.on("answered", ({ origin: address }, ip) => {
      const now = performance.now();
      // An origin not told yet gives an infinite distance and passes. With answers at 0, 1500 and
      // 2500 ms, the first and the third are sent: the second is dropped and does not move the
      // time. Failures below are sent without this limit.
      if (now - (this.#toldAt.get(address) ?? Number.NEGATIVE_INFINITY) < newsMs) return;
      this.#toldAt.set(address, now);
      this.#send({ line: "answered", address, ip });
    });
    originNews.on("passedOn", ({ origin: address }) => this.#send({ line: "passedOn", address }));
    originNews.on("failed", ({ origin: address }, isCut) => this.#send({ line: "failed", address, isCut }));
  }

  isGone(address: string | null = null): Promise<boolean> {
    return this.#ask((id) => ({ line: "isGone", id, address }));
  }

  async back(): Promise<void> {
    await this.#ask((id) => ({ line: "back", id }));
  }

  #ask(question: (id: number) => ToLender): Promise<boolean> {
    const id = ++this.#lastId;
    return new Promise((resolve) => {
      // Registered before the question leaves, so that an answer always finds its resolver.
      this.#answers.set(id, resolve);
      this.#send(question(id));
    });
  }

  #send(message: ToLender): void {
    // process.send exists just in a process that was started with a channel.
    process.send?.(message, () => {});
  }
}
