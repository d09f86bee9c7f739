/*
 * Starts a real server on a free local port for each test and talks to it as a browser would, by
 * HTTP requests and WebSockets. The routes and page work behind it only record words in `effects`,
 * so a test can compare what the client was told with what got past the doors, and in which order.
 * `good` gives headers that pass, which tests then spoil; `openPage` sets a `ChannelPeer` on a
 * wire that can outlive its socket.
 */
import { request } from "node:http";
import { tmpdir } from "node:os";
import { afterEach, beforeEach, expect, test } from "vitest";
import { WebSocket } from "ws";
import { channelNames } from "../../src/shared/channel_names.ts";
import { ChannelPeer, type CoreFrame, largestMessage, SteadyWire } from "../../src/shared/host_protocol/index.ts";
import { Routes } from "./routes.ts";
import { keptKeys, passingKey } from "./secret.ts";
import { type HostServer, startServer } from "./server.ts";

const secret = "a-secret-of-this-test-that-is-long-enough";
const kept = keptKeys(secret);
let server: HostServer;
let effects: string[];
let log: string[];

beforeEach(async () => {
  effects = [];
  log = [];
  const options = {
    port: 0,
    listenAddress: "127.0.0.1",
    secret,
    pageFolder: tmpdir(),
    log: (l: string) => log.push(l),
  };
  server = await startServer(options, () => {
    const routes = new Routes();
    routes.mount("/work/", async ({ method }, response) => {
      effects.push(`${method} served`);
      response.end("done");
      return true;
    });
    return {
      routes,
      beginPage(peer) {
        effects.push("page");
        // `echo` serves as a round trip that shows earlier messages have arrived. `wait` never
        // settles; its only trace is "cancelled", once its signal aborts.
        peer.handle("work", {
          echo: (value: unknown) => value,
          wait: (_: never, signal: AbortSignal) =>
            new Promise(() => signal.addEventListener("abort", () => effects.push("cancelled"))),
        });
        return { receiveCore: ({ name }) => effects.push(name), close: () => effects.push("page closed") };
      },
    };
  });
});

afterEach(() => server.close());

/**
 * A function, since each test's server may have another port, and host, origin and cookie name all
 * contain it.
 */
const good = () => ({
  host: new URL(server.origin).host,
  origin: server.origin,
  cookie: `lumora-${server.port}=${kept.cookie}`,
  "lumora-key": kept.page,
});
type Headers = Partial<ReturnType<typeof good>>;

function ask(method: string, path: string, headers: Headers): Promise<{ status: number; cookie: string | undefined }> {
  return new Promise((resolve, reject) => {
    const asked = request({ port: server.port, host: "127.0.0.1", method, path, headers }, (answer) => {
      answer.resume();
      resolve({ status: answer.statusCode ?? 0, cookie: answer.headers["set-cookie"]?.[0] });
    });
    asked.on("error", reject).end();
  });
}

function openSocket(headers: Headers, query = "", wire?: SteadyWire): Promise<WebSocket | number> {
  // A browser's WebSocket can't set headers of its own choice, so the key travels as the
  // subprotocol; `ws` takes the origin as an option.
  const { origin, "lumora-key": key, ...rest } = headers;
  const options = { headers: rest, ...(origin && { origin }) };
  const socket = new WebSocket(`ws://127.0.0.1:${server.port}/link${query}`, key ?? [], options);
  // Listening starts before the socket opens, so an early message isn't lost. `ws` gives text as
  // bytes too, so `isBinary` decides what the wire gets.
  socket.on("message", (data, isBinary) => wire?.receive(isBinary ? (data as Buffer) : String(data)));
  return new Promise((resolve, reject) => {
    socket.on("open", () => {
      wire?.connect((data) => socket.send(data));
      resolve(socket);
    });
    // A refusal is a result here, not a failure. Terminating a socket that never opened raises an
    // error, but the promise is settled by then and `reject` does nothing.
    socket.on("unexpected-response", (_, answer) => {
      resolve(answer.statusCode ?? 0);
      socket.terminate();
    });
    socket.on("error", reject);
  });
}

/** Without those that are undefined, which a request can't send. */
const present = (headers: Headers): Headers =>
  Object.fromEntries(Object.entries(headers).filter(([, value]) => value !== undefined));

test("only the page that the host let in gets through", async () => {
  const { host, origin, cookie } = good();
  const elsewhere = "http://elsewhere.example";
  const cases: [changed: Headers, read: number, write: number][] = [
    [{}, 200, 200],
    [{ origin: undefined }, 200, 403],
    // Another server on this machine gets the cookie, and no more.
    [{ "lumora-key": undefined }, 200, 403],
    [{ "lumora-key": kept.cookie }, 200, 403],
    [{ cookie: undefined }, 403, 403],
    [{ cookie: `${cookie}x` }, 403, 403],
    [{ cookie: `lumora-1=${kept.cookie}` }, 403, 403],
    [{ origin: elsewhere }, 403, 403],
    [{ origin: "null" }, 403, 403],
    [{ origin: origin.replace(/\d+$/, "1") }, 403, 403],
    [{ host: "elsewhere.example", origin: elsewhere }, 403, 403],
    [{ host: host.replace("127.0.0.1", "localhost"), origin: origin.replace("127.0.0.1", "localhost") }, 403, 403],
  ];
  for (const [changed, read, write] of cases) {
    // With `{ cookie: undefined }` the spread overwrites the good cookie, and `present` then drops
    // the header altogether.
    const headers = present({ ...good(), ...changed });
    effects = [];
    const answers = [await ask("GET", "/work/a", headers), await ask("POST", "/work/a", headers)];
    const socket = await openSocket(headers);
    const result = [...answers.map(({ status }) => status), socket instanceof WebSocket ? 200 : socket];
    expect([changed, ...result]).toEqual([changed, read, write, write]);
    // A refused request must leave no trace. Without the page's key GET gives 200, POST and the
    // WebSocket give 403, and "GET served" stands alone.
    expect(effects).toEqual([
      ...(read === 200 ? ["GET served"] : []),
      ...(write === 200 ? ["POST served", "page"] : []),
    ]);
  }
});

test("the opening address takes the secret or a fresh key, and gives the cookie to its own host name only", async () => {
  const { host, cookie } = good();
  // A passing key made 61 seconds ago is too old, and changing its first digit spoils it. What the
  // browser keeps, cookie or page key, doesn't open the door again.
  const cases: [key: string, headers: Headers, status: number][] = [
    [secret, { host }, 200],
    [passingKey(secret), { host }, 200],
    [passingKey(secret, Date.now() - 61_000), { host }, 403],
    [passingKey("another"), { host }, 403],
    [passingKey(secret).replace(/^\d/, "9"), { host }, 403],
    ["", { host }, 403],
    [kept.cookie, { host }, 403],
    [kept.page, { host }, 403],
    [secret, { host: `localhost:${server.port}` }, 403],
    [secret, { host, origin: "http://elsewhere.example" }, 403],
  ];
  for (const [key, headers, status] of cases) {
    const answer = await ask("GET", `/open?key=${encodeURIComponent(key)}`, headers);
    expect([key, headers, answer.status]).toEqual([key, headers, status]);
    expect(answer.cookie?.split("; ")).toEqual(
      status === 200 ? [cookie, "Path=/", "Max-Age=31536000", "HttpOnly", "SameSite=Strict"] : undefined,
    );
  }
});

async function openPage(name = "") {
  // `peer` is declared below, which works because it is read only when a message arrives.
  const wire = new SteadyWire((message) => peer.receive(message));
  const peer: ChannelPeer = new ChannelPeer(wire, { onFault: () => {} });
  const connect = async (back = "") => {
    const socket = await openSocket(good(), `?page=${name}${back}`, wire);
    if (!(socket instanceof WebSocket)) throw new Error(`Refused with ${socket}`);
    return { socket, closed: new Promise<number>((resolve) => socket.on("close", resolve)) };
  };
  // `comeBack` joins a new socket to the same wire and peer, so calls under way stay with them;
  // `socket` and `closed` remain those of the first connection.
  return { peer, ...(await connect()), comeBack: () => connect("&back=1") };
}

test("what can't be read costs a log line; a message that is too large costs its connection", async () => {
  const page = await openPage();
  for (const bad of ["{", "[]", "null", '{"t":"call"}', '{"t":"nonsense"}', Buffer.from([200, 1]), Buffer.alloc(0)]) {
    page.socket.send(bad);
  }
  page.peer.sendCore({ name: "Known", payload: new Uint8Array(3), binary: new Uint8Array() } satisfies CoreFrame);
  // Messages arrive in order, so this answer also shows that the server has dealt with everything
  // sent before it.
  expect(await page.peer.call("work", "echo", "still here")).toBe("still here");
  expect(effects).toEqual(["page", "Known"]);
  expect(log.length).toBeGreaterThan(0);

  page.socket.send(Buffer.alloc(largestMessage + 1));
  expect(await page.closed).toBe(1009);
  expect(log.at(-1)).toMatch(/max payload size/i);
  const next = await openPage();
  expect(await next.peer.call("work", "echo", 1)).toBe(1);
});

test("a newer page takes over once the older one has stored what it has, and what a page began ends with its farewell", async () => {
  const first = await openPage("first");
  first.peer.handle(channelNames.application, {
    // The older page can still call the server during the handover, and "stored" is recorded only
    // after that answer.
    handOver: async () => {
      await first.peer.call("work", "echo");
      effects.push("stored");
    },
  });
  first.peer.call("work", "wait").catch(() => {});
  await first.peer.call("work", "echo");
  const second = await openPage("second");
  expect(await second.peer.call("work", "echo", "hello")).toBe("hello");
  expect(await first.closed).toBe(4001);
  // The second "page" comes last: the older page's work is closed before the newer one's begins.
  expect(effects).toEqual(["page", "stored", "cancelled", "page closed", "page"]);
  expect(await (await first.comeBack()).closed).toBe(4001);

  second.peer.call("work", "wait").catch(() => {});
  await second.peer.call("work", "echo");
  second.socket.close();
  // The server learns of the close a little later, hence the polling. The five effects checked
  // above are skipped.
  await expect.poll(() => effects.slice(5)).toEqual(["cancelled", "page closed"]);
  expect(await (await second.comeBack()).closed).toBe(4002);
});

test("a page that sleeps holds nobody up", async () => {
  const sleeper = await openPage("sleeper");
  // This handover never finishes, so the newer page gets in only if the server stops waiting for
  // it.
  sleeper.peer.handle(channelNames.application, { handOver: () => new Promise(() => {}) });
  await sleeper.peer.call("work", "echo");
  const next = await openPage("next");
  expect(await next.peer.call("work", "echo", "hello")).toBe("hello");
  expect(await sleeper.closed).toBe(4001);
});

test("a page whose connection broke goes on with all that it had under way", async () => {
  const page = await openPage("sleeper");
  page.peer.call("work", "wait").catch(() => {});
  await page.peer.call("work", "echo");
  // Unlike `close`, this breaks the connection without a farewell, so the server keeps the page's
  // work.
  page.socket.terminate();
  await page.closed;
  // Asked while no socket is open; the wire holds the message until `comeBack` connects it again.
  const asked = page.peer.call("work", "echo", "meanwhile");
  await page.comeBack();
  expect(await asked).toBe("meanwhile");
  expect(effects).toEqual(["page"]);
});
