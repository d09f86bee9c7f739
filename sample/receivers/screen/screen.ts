/*
 * Serves a page on the loopback address and steers it over a WebSocket, so that a browser plays
 * the films handed to show(). Commands go out through #send; the page's statuses come back through
 * #take, which updates the current record and tells its listener. Film numbers tie both directions
 * to one showing, so a late status about an earlier film changes nothing. Film, pause and volume
 * are kept here and not only in the page, so #turnOn can bring a newly opened page up to date.
 */
import { randomUUID } from "node:crypto";
import { once } from "node:events";
import { readFile } from "node:fs/promises";
import { createServer, type IncomingMessage, type Server, type ServerResponse } from "node:http";
import { createRequire, stripTypeScriptTypes } from "node:module";
import type { AddressInfo } from "node:net";
import { join } from "node:path";
import { Readable } from "node:stream";
import { type WebSocket, WebSocketServer } from "ws";
import type { Film, FilmStatus, FromScreen, ToScreen, Volume } from "./film.ts";

/** One film on the screen, until another one takes its place. */
export interface Showing {
  readonly status: FilmStatus;
  play(): void;
  pause(): void;
  seek(positionMs: number): void;
  close(): void;
}

interface ShowingListener {
  onStatus(status: FilmStatus): void;
  /** Another film has the screen now. */
  onReplaced(): void;
}

/** A page that has to be opened first gets this long. */
const turnsOnWithinMs = 15_000;
const loading: FilmStatus = { playback: "loading", positionMs: 0, durationMs: null };

/** The television's picture and sound: a page in a browser, which really plays what it is told to. */
export class Screen {
  readonly url: string;
  readonly name: string;
  readonly #server: Server;
  readonly #pages = new WebSocketServer({ noServer: true, maxPayload: 64 * 1024 });
  readonly #volumeListeners = new Set<() => void>();
  #page: WebSocket | null = null;
  /**
   * The same object that the closures in show() hold. Comparing identity tells them whether their
   * film still has the screen, so a new film needs a new record.
   */
  #current: { number: number; film: Film; status: FilmStatus; isPaused: boolean; listener: ShowingListener } | null =
    null;
  #films = 0;
  /** Only the screen knows it: nobody else may read through this process. */
  readonly #through = `/through/${randomUUID()}`;
  /**
   * Change it through setVolume: a plain assignment reaches neither the page nor the listeners.
   */
  volume: Volume = { level: 0.8, muted: false };

  private constructor(name: string, server: Server, url: string) {
    this.name = name;
    this.#server = server;
    this.url = url;
    server.on("request", (request, response) => {
      this.#answer(request, response).catch(() => response.destroy());
    });
    server.on("upgrade", (request, socket, head) => {
      // Other pages in the same browser have no business here.
      if (request.headers.origin !== url || request.url !== "/screen") socket.destroy();
      else this.#pages.handleUpgrade(request, socket, head, (page) => this.#turnOn(page));
    });
  }

  /**
   * With port 0 the system picks a free one, so the address is read only after listening; a port
   * that is taken rejects here through once().
   */
  static async open(name: string, port: number): Promise<Screen> {
    const server = createServer();
    server.listen(port, "127.0.0.1");
    await once(server, "listening");
    return new Screen(name, server, `http://localhost:${(server.address() as AddressInfo).port}`);
  }

  show(film: Film, listener: ShowingListener): Showing {
    const before = this.#current;
    const number = ++this.#films;
    const showing = { number, film, status: { ...loading, positionMs: film.positionMs }, isPaused: false, listener };
    // Set before the old listener hears of it. If that listener closes its own showing in
    // onReplaced, close() finds another film current and doesn't clear the new one.
    this.#current = showing;
    before?.listener.onReplaced();
    this.#send({ kind: "show", film: number, content: film });
    if (!this.#page) {
      // Looks once, after 15 seconds, and reports through #take as the page would, so the failure
      // is dropped when another film has come meanwhile. unref() lets the process end before that.
      setTimeout(() => {
        const status: FilmStatus = { ...loading, playback: "failed", reason: `Nobody has opened ${this.url}` };
        if (!this.#page) this.#take({ film: number, status });
      }, turnsOnWithinMs).unref();
    }
    const tell = (message: { kind: "play" | "pause" } | { kind: "seek"; positionMs: number }) => {
      if (this.#current === showing) this.#send({ ...message, film: number });
    };
    return {
      // A getter, because #take puts a new status object in the record with each report.
      get status() {
        return showing.status;
      },
      play() {
        showing.isPaused = false;
        tell({ kind: "play" });
      },
      pause() {
        showing.isPaused = true;
        tell({ kind: "pause" });
      },
      seek: (positionMs) => tell({ kind: "seek", positionMs }),
      close: () => {
        if (this.#current !== showing) return;
        this.#current = null;
        this.#send({ kind: "clear", film: number });
      },
    };
  }

  setVolume(volume: Partial<Volume>): void {
    this.volume = { ...this.volume, ...volume };
    this.#send({ kind: "volume", volume: this.volume });
    for (const listener of this.#volumeListeners) listener();
  }

  onVolume(listener: () => void): void {
    this.#volumeListeners.add(listener);
  }

  async close(): Promise<void> {
    this.#page?.terminate();
    this.#pages.close();
    // Waits from before server.close(), so the event can't be missed. closeAllConnections() ends
    // HTTP connections but leaves upgraded sockets alone, which is why the page was terminated
    // first.
    const closed = once(this.#server, "close");
    this.#server.close();
    this.#server.closeAllConnections();
    await closed;
  }

  /** The page that was opened last is the screen. */
  #turnOn(page: WebSocket): void {
    this.#page?.close();
    // Set before the old page's close event arrives, whose handler then sees a different page and
    // leaves this one in place.
    this.#page = page;
    page.on("error", () => {});
    page.on("close", () => {
      if (this.#page === page) this.#page = null;
    });
    page.on("message", (text) => this.#take(JSON.parse(String(text))));
    this.#send({ kind: "welcome", name: this.name, volume: this.volume, through: `${this.url}${this.#through}?url=` });
    if (!this.#current) return;
    const { number, film, status, isPaused } = this.#current;
    // Resumes where the last page was: a film that started at 0 and last reported 90000 is shown
    // from 90000.
    this.#send({ kind: "show", film: number, content: { ...film, positionMs: status.positionMs } });
    if (isPaused) this.#send({ kind: "pause", film: number });
  }

  #send(message: ToScreen): void {
    this.#page?.send(JSON.stringify(message));
  }

  #take({ film, status }: FromScreen): void {
    if (film !== this.#current?.number) return;
    this.#current.status = status;
    this.#current.listener.onStatus(status);
  }

  async #answer(request: IncomingMessage, response: ServerResponse): Promise<void> {
    const { pathname, searchParams } = new URL(request.url ?? "/", this.url);
    const film = this.#current?.film;
    if (pathname === this.#through && film?.readsAs === "device") {
      await passOn(searchParams.get("url") ?? film.url, request, response);
      return;
    }
    const file = files[pathname];
    if (!file) {
      response.writeHead(404).end();
      return;
    }
    const content = await readFile(file.path);
    response.writeHead(200, { "content-type": `${file.type}; charset=utf-8`, "cache-control": "no-store" });
    response.end(file.path.endsWith(".ts") ? stripTypeScriptTypes(String(content)) : content);
  }
}

const { resolve } = createRequire(import.meta.url);
const files: Readonly<Record<string, { path: string; type: string }>> = {
  "/": { path: join(import.meta.dirname, "screen.html"), type: "text/html" },
  "/page.js": { path: join(import.meta.dirname, "page.ts"), type: "text/javascript" },
  "/shaka.js": { path: resolve("shaka-player/dist/shaka-player.compiled.js"), type: "text/javascript" },
};

/** Reads as a device does, which asks nobody whether a page may. */
async function passOn(url: string, request: IncomingMessage, response: ServerResponse): Promise<void> {
  const { range } = request.headers;
  const gone = new AbortController();
  // Stops the download when the page goes away. After a complete answer close fires too, but then
  // nothing is left to abort.
  response.once("close", () => gone.abort());
  const answer = await fetch(url, { headers: range ? { range } : {}, signal: gone.signal });
  const passed = ["content-type", "content-length", "content-range", "accept-ranges"];
  const headers = passed.flatMap((name) => (answer.headers.has(name) ? [[name, answer.headers.get(name)!]] : []));
  // What was decompressed on the way has another length.
  response.writeHead(answer.status, answer.headers.has("content-encoding") ? {} : Object.fromEntries(headers));
  // pipe() doesn't pass on a failed read, so the response is destroyed by hand; otherwise the page
  // would wait for the rest.
  if (answer.body)
    Readable.fromWeb(answer.body as never)
      .on("error", () => response.destroy())
      .pipe(response);
  else response.end();
}
