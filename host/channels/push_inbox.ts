/*
 * Runs an HTTP server that takes signed messages and passes those of subscribed topics to the
 * page. A request is read whole, then checked for its signature, age and repetition, and only then
 * parsed and delivered; without an open page, messages wait in memory. Topics are kept in a state
 * file and outlast a restart, unlike waiting messages and seen signatures. The constructor starts
 * to listen if key and port are set, and `initialise` joins that attempt or makes a new one after
 * a failure.
 */
import { createHmac, timingSafeEqual } from "node:crypto";
import { createServer, type IncomingMessage, type Server, type ServerResponse } from "node:http";
import { join } from "node:path";
import { channelNames } from "../../src/shared/channel_names.ts";
import type { Handlers, HostPeer } from "../../src/shared/channels/index.ts";
import type { PushCalls, PushMessage } from "../../src/shared/channels/push.ts";
import { PlatformError } from "../../src/shared/host_protocol/index.ts";
import { errorText } from "../../src/shared/log.ts";
import { StateFile } from "../storage/state_file.ts";
import type { ChannelOptions } from "./channel_options.ts";

/**
 * Compared with the length of the decoded text, so it counts characters rather than bytes.
 */
const largestMessage = 64 * 1024;
/**
 * When more messages wait, the oldest are dropped.
 */
const mostWaiting = 20;
/** A signed message is good for this long, so that nobody can send it again later. */
const freshMs = 5 * 60_000;
const topicName = /^[a-zA-Z0-9-_.~%]{1,900}$/;

/** Takes signed messages on a port of its own; `docs/push_messages.md` tells how they look. */
export class PushInbox {
  readonly #options: ChannelOptions;
  readonly #file: StateFile;
  readonly #topics: Set<string>;
  /**
   * Accepted signatures in hex, each with the time it was accepted.
   */
  readonly #seen = new Map<string, number>();
  #waiting: PushMessage[] = [];
  /**
   * The page that initialised last; messages go to no other.
   */
  #page: HostPeer | null = null;
  /**
   * Holds the attempt to listen, running or successful. Null means that the next call makes a new
   * one.
   */
  #server: Promise<Server> | null = null;

  constructor(options: ChannelOptions) {
    this.#options = options;
    this.#file = new StateFile(join(options.dataDir, "push_topics.json"));
    const stored = this.#file.read(options.log);
    this.#topics = new Set(Array.isArray(stored) ? stored.filter((topic) => typeof topic === "string") : []);
    const { pushKey, pushPort } = options.settings;
    // No page waits for this attempt, so a failure is only logged.
    if (pushKey && pushPort) this.#listen().catch((error) => options.log(`No push messages: ${errorText(error)}`));
  }

  /** Messages go to this page; those that came without one first. */
  handlersFor(page: HostPeer): Handlers<PushCalls> {
    return {
      initialise: async () => {
        await this.#listen();
        // Set only when the port is open, so a failed call leaves the former page in place.
        // `splice` empties the queue, so no message is handed over twice.
        this.#page = page;
        for (const message of this.#waiting.splice(0)) page.emit(channelNames.push, message);
      },
      subscribe: async ({ topic }) => {
        if (!topicName.test(topic)) throw new PlatformError("invalid", "Not a topic name");
        this.#topics.add(topic);
        await this.#file.write([...this.#topics]);
      },
      unsubscribe: async ({ topic }) => {
        if (this.#topics.delete(topic)) await this.#file.write([...this.#topics]);
      },
    };
  }

  /**
   * Waits for an attempt that is still running; a failed one counts as no server. Connections are
   * cut first, since `close` would otherwise wait for open requests.
   */
  async close(): Promise<void> {
    const server = await this.#server?.catch(() => null);
    server?.closeAllConnections();
    await new Promise((closed) => (server ? server.close(closed) : closed(null)));
    await this.#file.close();
  }

  async #listen(): Promise<void> {
    const { pushKey, pushPort } = this.#options.settings;
    if (!pushKey || !pushPort) throw new PlatformError("not_configured", "No push service is configured");
    // Calls that come together share this promise, so only one server is made for the port.
    this.#server ??= new Promise((listening, failed) => {
      const server = createServer((request, response) => void this.#take(request, response, pushKey));
      server.on("error", (error) => {
        // The next page tries again
        if (!server.listening) this.#server = null;
        // Without effect once the server listens, because the promise is settled by then.
        failed(new PlatformError("unavailable", error.message));
      });
      server.listen(pushPort, () => listening(server));
    });
    await this.#server;
  }

  /**
   * Answers 403 for another method or a message that isn't accepted, and 400 for whatever throws,
   * such as a body that is too long or no JSON. A topic without a subscription still gets 204.
   */
  async #take(request: IncomingMessage, response: ServerResponse, key: string): Promise<void> {
    try {
      const body = await readText(request);
      const time = String(request.headers["x-lumora-time"]);
      // A missing header becomes the text "undefined", which yields no bytes as hex and so fails
      // the check of the length.
      const signature = String(request.headers["x-lumora-signature"]);
      if (request.method !== "POST" || !this.#isFromSender(key, time, signature, body)) {
        response.writeHead(403).end();
        return;
      }
      const { topic, ...content } = JSON.parse(body);
      if (this.#topics.has(topic)) this.#deliver(readMessage(content));
      response.writeHead(204).end();
    } catch {
      response.writeHead(400).end();
    }
  }

  #isFromSender(key: string, time: string, signature: string, body: string): boolean {
    const now = Date.now();
    // Kept for ten minutes, twice the fresh time: a message stamped almost five minutes ahead of
    // this clock stays fresh for almost ten minutes after it came.
    for (const [old, at] of this.#seen) if (now - at > 2 * freshMs) this.#seen.delete(old);
    const expected = createHmac("sha256", key).update(`${time}.${body}`).digest();
    const given = Buffer.from(signature, "hex");
    // The lengths are compared first because `timingSafeEqual` throws when they differ.
    if (given.length !== expected.length || !timingSafeEqual(given, expected)) return false;
    // The computed form is remembered, not the given one: hex may be written in upper or lower
    // case, and the other spelling would pass as new.
    const normal = expected.toString("hex");
    // Written as a negation so that a time that is no number is refused: every comparison with NaN
    // is false.
    if (!(Math.abs(now - Number(time)) < freshMs) || this.#seen.has(normal)) return false;
    this.#seen.set(normal, now);
    return true;
  }

  #deliver(message: PushMessage): void {
    if (this.#page && !this.#page.closed) this.#page.emit(channelNames.push, message);
    else this.#waiting = [...this.#waiting, message].slice(-mostWaiting);
  }
}

async function readText(request: IncomingMessage): Promise<string> {
  let text = "";
  // Lets the stream decode, so a character whose bytes are split between two parts stays whole.
  request.setEncoding("utf8");
  for await (const part of request) {
    text += part;
    if (text.length > largestMessage) throw new Error("too long");
  }
  return text;
}

/**
 * Fields of the wrong kind don't refuse the message: texts become null and `data` becomes an empty
 * object.
 */
function readMessage({ id, notification, data }: Record<string, unknown>): PushMessage {
  const text = (value: unknown) => (typeof value === "string" ? value : null);
  const { title, body } = (notification ?? {}) as Record<string, unknown>;
  return {
    id: text(id),
    notification: notification ? { title: text(title), body: text(body) } : null,
    data: typeof data === "object" && data !== null ? (data as Record<string, unknown>) : {},
  };
}
