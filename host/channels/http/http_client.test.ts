/*
 * Runs the same requests through two clients: one calls requestOrigin directly, the other goes
 * through a relay server that calls it in turn, so both ways must behave alike. A single origin
 * server on a local port plays the kinds of answer by path: redirects, packed, broken, silent and
 * endless ones. It listens before the tests start, the relay only once the page's client is first
 * created. The count of left connections is shared by both runs, so the test that reads it
 * compares it with an earlier value.
 */
import { once } from "node:events";
import { createServer, type Server } from "node:http";
import { type AddressInfo, createServer as createSocketServer } from "node:net";
import { gzipSync } from "node:zlib";
import { afterAll, beforeAll, describe, expect, test } from "vitest";
import { createHttpClient } from "../../../src/platform/host_client/http_client.ts";
import { createRelayTransport } from "../../../src/platform/host_client/relay_transport.ts";
import type { HttpClient } from "../../../src/platform/index.ts";
import { requestOrigin } from "./origin.ts";
import { relayRequest } from "./relay_route.ts";

let origin: Server;
let relay: Server;
let address: string;
/** Connections to the origin that its clients left before the end. */
let left = 0;

const listen = async (server: Server) => {
  // Port 0 lets the system pick a free one, which is known only after "listening".
  await once(server.listen(0, "127.0.0.1"), "listening");
  return `http://127.0.0.1:${(server.address() as AddressInfo).port}`;
};

beforeAll(async () => {
  origin = createServer((request, response) => {
    const path = request.url ?? "";
    if (path === "/moved") response.writeHead(302, { Location: "/echo?a=1" }).end();
    else if (path === "/abroad")
      response.writeHead(307, { Location: `${address.replace("127.0.0.1", "localhost")}/echo` }).end();
    else if (path === "/loop") response.writeHead(302, { Location: "/loop" }).end();
    else if (path === "/missing") response.writeHead(404).end("not here");
    else if (path === "/switching")
      response.socket!.end("HTTP/1.1 101 Switching Protocols\r\nConnection: Upgrade\r\nUpgrade: other\r\n\r\n");
    else if (path === "/packed")
      response.writeHead(200, { "Content-Encoding": "gzip" }).end(gzipSync("x".repeat(99_999)));
    else if (path === "/broken") {
      // Promises 100 bytes and sends 4. The head arrives well, so the failure shows only while the
      // body is read.
      response.writeHead(200, { "Content-Length": 100 }).write("half");
      setTimeout(() => response.destroy(), 20);
    } else if (path === "/endless") {
      // This response never ends by itself, so its "close" means that the client went away.
      response.on("close", () => left++);
      response.write("first");
    } else if (path !== "/silent") {
      // Every other path echoes the request as JSON. "/silent" matches no branch and gets no
      // answer at all.
      let body = "";
      request.on("data", (part) => (body += part));
      request.on("end", () => response.end(JSON.stringify({ method: request.method, headers: request.headers, body })));
    }
  });
  relay = createServer((request, response) => {
    void relayRequest(request, response, new URL(request.url ?? "/", "http://host"));
  });
  address = await listen(origin);
});

afterAll(() => {
  // Some connections, as those to "/silent", have no end of their own and would keep close() from
  // finishing.
  for (const server of [origin, relay]) server.closeAllConnections();
  for (const server of [origin, relay]) server.close();
});

const clients: [string, () => Promise<HttpClient>][] = [
  ["in the host", async () => createHttpClient(requestOrigin)],
  ["from the page", async () => createHttpClient(createRelayTransport(await (relayAddress ??= listen(relay))))],
];
/**
 * Keeps the promise, not the address, so that the relay is told to listen only once however many
 * tests create a client.
 */
let relayAddress: Promise<string> | null = null;

describe.each(clients)("requests %s", (_, create) => {
  test("carry any header, follow redirects and tell the final address", async () => {
    const client = await create();
    const headers = { Referer: "http://a/", Origin: "http://b", "User-Agent": "c", Cookie: "d=1", Range: "bytes=0-9" };
    const progress: unknown[] = [];
    const answer = await client.request({
      url: `${address}/moved`,
      method: "post",
      headers,
      body: "ñ",
      onProgress: (received, total) => progress.push([received, total]),
    });
    expect(answer).toMatchObject({ status: 200, url: `${address}/echo?a=1` });
    const echo = JSON.parse(await answer.text());
    // A POST that meets a 302 goes on as a GET without its body; the other headers stay, as the
    // origin is the same.
    expect(echo).toMatchObject({ method: "GET", body: "", headers: { referer: "http://a/", origin: "http://b" } });
    expect(echo.headers).toMatchObject({ "user-agent": "c", cookie: "d=1", range: "bytes=0-9" });
    expect(progress).toHaveLength(1);

    const abroad = await client.request({ url: `${address}/abroad`, method: "POST", headers, body: "ñ" });
    const kept = JSON.parse(await abroad.text());
    expect(kept).toMatchObject({ method: "POST", body: "ñ" });
    expect(kept.headers.cookie).toBeUndefined();

    const stayed = await client.request({ url: `${address}/moved`, followRedirects: false });
    expect([stayed.status, stayed.headers.location]).toEqual([302, "/echo?a=1"]);
  });

  test("any status is an answer, and packed bodies are unpacked", async () => {
    const client = await create();
    const missing = await client.request({ url: `${address}/missing` });
    expect([missing.status, await missing.text()]).toEqual([404, "not here"]);
    expect(await (await client.request({ url: `${address}/packed` })).text()).toHaveLength(99_999);
  });

  test("fail with a code that tells why", async () => {
    const client = await create();
    // Accepts connections but never says a word, so a TLS handshake with it hangs.
    const deaf = createSocketServer();
    await once(deaf.listen(0, "127.0.0.1"), "listening");
    const deafPort = (deaf.address() as AddressInfo).port;
    const quick = { receiveTimeoutMs: 100 };
    // Address, extra options and the expected code. "/packed" is far below 9999 bytes while
    // packed, so its case passes only if the limit counts unpacked bytes.
    const cases: [string, object, string][] = [
      ["file:///etc/passwd", {}, "unreachable"],
      ["nonsense", {}, "unreachable"],
      [`${address}/loop`, {}, "unreachable"],
      [`${address}/broken`, {}, "unreachable"],
      ["http://127.0.0.1:1/", {}, "unreachable"],
      // A secure connection that the other side never answers doesn't stand yet.
      [`https://127.0.0.1:${deafPort}/`, { connectTimeoutMs: 100 }, "timeout"],
      [`${address}/switching`, {}, "unreachable"],
      [`${address}/silent`, quick, "timeout"],
      [`${address}/endless`, quick, "timeout"],
      [`${address}/packed`, { maxBytes: 9999 }, "too_large"],
      [address, { notThisMachine: true }, "unreachable"],
      [`${address.replace("127.0.0.1", "localhost")}/echo`, { notThisMachine: true }, "unreachable"],
    ];
    for (const [url, options, code] of cases) {
      // Reading the bytes belongs to the attempt: "/broken" and "/endless" fail only after their
      // head has come.
      const failed = client.request({ url, ...options }).then((answer) => answer.bytes());
      await expect(failed, url).rejects.toMatchObject({ code });
    }
    deaf.close();
  });

  test("are cancelled at the server too", async () => {
    const client = await create();
    // Earlier timeouts on "/endless" have raised the count already, so only the difference of 2
    // tells something.
    const before = left;
    const abort = new AbortController();
    const answer = await client.request({ url: `${address}/endless`, signal: abort.signal });
    // Starts reading before the abort, so that the abort meets a read that is still waiting.
    const whole = answer.text();
    abort.abort(new Error("enough"));
    await expect(whole).rejects.toThrow("enough");
    const second = await client.request({ url: `${address}/endless` });
    await second.body.cancel();
    // The server notices a closed connection a little later, hence the polling.
    await expect.poll(() => left).toBe(before + 2);
    await expect(client.request({ url: address, signal: abort.signal })).rejects.toThrow("enough");
  });
});
