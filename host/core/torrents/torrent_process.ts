/*
 * Runs the torrent engine in a child process and carries messages between it and the pages. A page
 * has to be added before its requests are taken; the first request forks the child, and each
 * answer goes to the connection of the page that it names. The ids noted by page let the exit
 * handler tell pages which of their requests died with the child. That handler also clears the way
 * for the next request to fork again, until `close` rules that out.
 */
import { type ChildProcess, fork } from "node:child_process";
import { once } from "node:events";
import { join } from "node:path";
import type { LineWatch } from "../../../src/shared/line_watch.ts";
import type { PeerScope } from "../../media/relay/guarded_connections.ts";
import type { FilmsFirst } from "../../web/films_first.ts";
import { isAboutLine, lendLine } from "../../web/lent_line.ts";
import type { CoreConnection } from "../core.ts";
import type { FromTorrents, TorrentRequest, ToTorrents } from "./messages.ts";

const closingMs = 5000;

interface TorrentProcessOptions {
  readonly peers: PeerScope;
  readonly line: LineWatch;
  readonly films: FilmsFirst;
  log(line: string): void;
}

/** The process that does the work. When it dies, those who wait for it hear of it, and the next request starts another. */
export class TorrentProcess {
  readonly #options: TorrentProcessOptions;
  readonly #pages = new Map<number, CoreConnection>();
  /** Ids of streams and downloads that have no end yet, by page. */
  readonly #open = new Map<number, Set<number>>();
  #child: ChildProcess | null = null;
  #isClosed = false;

  constructor(options: TorrentProcessOptions) {
    this.#options = options;
  }

  get pid(): number | undefined {
    return this.#child?.pid;
  }

  addPage(page: number, connection: CoreConnection): void {
    const leave = () => {
      this.#pages.delete(page);
      this.#open.delete(page);
      this.#child?.send({ page, name: "gone" } satisfies ToTorrents);
    };
    this.#pages.set(page, connection);
    // An abort that came before this call fires no event any more, so the page is taken out again
    // at once.
    if (connection.signal.aborted) leave();
    else connection.signal.addEventListener("abort", leave, { once: true });
  }

  /** Keeps the stream at this address when its page goes, until the answered function is called. */
  hold(url: string): () => void {
    // The child is remembered so that the release reaches the process that counted the reader. One
    // forked later would get a -1 without its +1.
    const child = this.#child;
    const tell = (change: 1 | -1) => {
      if (child?.connected) child.send({ name: "readers", url, change } satisfies ToTorrents);
    };
    tell(1);
    const end = this.#options.films.receive(url);
    // Each call sends another -1, so the holder must call this exactly once.
    return () => {
      end();
      tell(-1);
    };
  }

  send(request: TorrentRequest): void {
    if (this.#isClosed || !this.#pages.has(request.page)) return;
    this.#child ??= this.#launch();
    // The id is noted before the request is sent, so that a child that dies over it is still
    // reported to the page.
    if (request.name === "StartTorrentSignal") this.#openOf(request.page).add(request.message.sessionId);
    if (request.name === "StartBackgroundTorrentDownloadSignal")
      this.#openOf(request.page).add(request.message.requestId);
    this.#child.send(request);
  }

  async close(): Promise<void> {
    // Set before the child ends: the exit handler then reports no failure to the pages, and a late
    // request can't fork another child.
    this.#isClosed = true;
    const child = this.#child;
    if (!child) return;
    // Listens before disconnecting, so the exit can't be missed. The child is meant to end by
    // itself once its channel closes; after five seconds it is killed, which brings the same
    // event.
    const ended = once(child, "exit");
    child.disconnect();
    const timer = setTimeout(() => child.kill("SIGKILL"), closingMs);
    await ended;
    clearTimeout(timer);
  }

  #launch(): ChildProcess {
    const { peers, line, films, log } = this.#options;
    const child = fork(join(import.meta.dirname, "process", "main.ts"), [peers], {
      execArgv: [],
      // Pieces come and go on many threads; with an arena for each, the C library gives little of it back.
      env: { ...process.env, MALLOC_ARENA_MAX: "2" },
      serialization: "advanced",
    });
    lendLine(line, films.turns, child);
    child.on("message", (answer: FromTorrents) => {
      // Messages about the lent line share this channel and carry nothing for a page.
      if (isAboutLine(answer)) return;
      if (answer.name === "film") return films.tellStream(this, answer.film);
      if (answer.name === "TorrentErrorSignal") this.#openOf(answer.page).delete(answer.message.id);
      // A page that left is no longer in the map, and what still comes for it is dropped.
      this.#pages.get(answer.page)?.send(answer.name, answer.message);
    });
    child.on("error", (error) => log(`torrents: ${error.message}`));
    child.on("exit", (code, signal) => {
      // Comes first, so that a request sent in response to the errors below forks a new child
      // instead of writing to the dead one.
      this.#child = null;
      films.tellStream(this, null);
      if (this.#isClosed) return;
      log(`torrents: the process ended with ${signal ?? code}`);
      for (const [page, ids] of this.#open) {
        for (const id of ids)
          this.#pages.get(page)?.send("TorrentErrorSignal", { id, message: "The torrent engine ended." });
      }
      this.#open.clear();
    });
    return child;
  }

  #openOf(page: number): Set<number> {
    const open = this.#open.get(page) ?? new Set();
    this.#open.set(page, open);
    return open;
  }
}
