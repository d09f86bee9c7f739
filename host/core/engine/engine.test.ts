import { once } from "node:events";
import { mkdtemp, readdir, readFile, rm, utimes, writeFile } from "node:fs/promises";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { afterEach, beforeEach, expect, test } from "vitest";
import { originNews } from "../../web/origin_news.ts";
import { type CoreHandlers, createCore, type NativeCore } from "../core.ts";
import { createEngine } from "./index.ts";
import { EnginePage } from "./testing/engine_page.ts";
import { type ScriptService, startScriptService } from "./testing/script_service.ts";

const patient = { stretchMs: 20_000, memoryBytes: 32 * 1024 * 1024 };
const impatient = { ...patient, stretchMs: 500 };

const methods = `
  ping: async value => value,
  wait: ({ms, value}) => new Promise(resolve => setTimeout(resolve, ms, value)),
  tell: async value => JSON.parse(await _native_bridge(JSON.stringify(value))),
  fetch: async ({url, options}) => JSON.parse(await _native_fetch(url, options)),
  loop: async () => { await null; for (;;); },
  hog: async () => { globalThis.all = []; for (;;) all.push({a: [1]}); },
  fail: async () => { throw new TypeError("no such title"); },`;
const script = (version: string) => `
const methods = {${methods} version: async () => "${version}"};
globalThis._MYAPP = {requestDataJs: async text => {
  const {nameFunc, args} = JSON.parse(decodeURIComponent(text));
  return methods[nameFunc](args);
}};`;

let service: ScriptService;
let folder: string;
const cores: NativeCore[] = [];
/** In the terminal. */
let told: string[];

beforeEach(async () => {
  service = await startScriptService();
  folder = await mkdtemp(join(tmpdir(), "engine-"));
  told = [];
});

afterEach(async () => {
  await Promise.all(cores.splice(0).map((core) => core.close()));
  await service.close();
  await rm(folder, { recursive: true });
});

function startCore(limits = patient): NativeCore {
  const engine = createEngine({
    engineUrl: service.url,
    enginePublicKey: service.publicKey,
    versionCode: 7,
    log: (line) => told.push(line),
    resolveFolder: (path) => path,
    limits,
  });
  const core = createCore(engine.handlers as CoreHandlers, engine.close);
  cores.push(core);
  return core;
}

function open(core = startCore()) {
  const link = core.connect((frame) => queueMicrotask(() => page.receive(frame)));
  const page: EnginePage = new EnginePage((frame) => link.receive(frame));
  return { core, page, leave: () => link.close() };
}

async function running(limits = patient) {
  service.offer({ id: "1", code: script("one") });
  const opened = open(startCore(limits));
  expect(await opened.page.boot(folder)).toMatchObject({ ok: true, scriptId: 1n, name: "Script 1" });
  expect(await opened.page.start(false)).toEqual({ ok: true, error: "" });
  return opened;
}

test("evaluations run side by side and each gets its own answer", async () => {
  const { page } = await running();
  const ended: unknown[] = [];
  const calls = [60, 30, 1].map((ms) => page.call("wait", { ms, value: { ms } }).then((value) => ended.push(value)));
  expect(await page.evaluate("undefined")).toBeNull();
  expect(await page.evaluate("const a = 'ñ\\u0000😞'; a")).toBe("ñ\u0000😞");
  expect(await page.evaluate("const a = 2; a")).toBe(2);
  await expect(page.call("fail")).rejects.toThrow("TypeError: no such title");
  await expect(page.evaluate("throw ''")).rejects.toThrow("Error");
  await expect(page.evaluate("import('node:fs')")).rejects.toThrow();
  await Promise.all(calls);
  expect(ended).toEqual([{ ms: 1 }, { ms: 30 }, { ms: 60 }]);
});

test("what the script's requests tell of the line is heard outside its thread", async () => {
  const { page } = await running();
  const answered = once(originNews, "answered");
  await page.call("fetch", { url: service.url });
  expect(await answered).toEqual([new URL(new URL(service.url).origin), "127.0.0.1"]);
  const failed = once(originNews, "failed");
  await expect(page.call("fetch", { url: "http://127.0.0.1:1/film" })).rejects.toThrow();
  expect(await failed).toEqual([new URL("http://127.0.0.1:1"), false]);
});

test("the script has the globals of its contract and no others", async () => {
  const { page } = await running();
  const ofTheHost = "process require module fetch WebSocket Worker std os performance".split(" ");
  expect(await page.evaluate(`${JSON.stringify(ofTheHost)}.filter(name => name in globalThis)`)).toEqual([]);
  await page.evaluate("console.log('seen', {a: 1}); console.error('bad')");
  expect(page.logged).toEqual(['JS Console seen {"a":1}', "JS Console Error bad"]);
  const address = `
    const url = new URL("../b?x=1&x=2#end", "https://ñ.example:443/a/c/");
    url.searchParams.append("y", "a b&c");
    url.hash = "";
    const {host, port, pathname, search} = url;
    url.search = "?z=9";
    [host, port, pathname, search, url.searchParams.get("z"), String(url), URL.canParse("nothing"),
      new URLSearchParams({q: "ñ"}).toString(), [...new URLSearchParams("a=1&b=2").keys()]]`;
  expect(await page.evaluate(address)).toEqual([
    "xn--ida.example",
    "",
    "/a/b",
    "?x=1&x=2&y=a+b%26c",
    "9",
    "https://xn--ida.example/a/b?z=9",
    false,
    "q=%C3%B1",
    ["a", "b"],
  ]);
  await expect(page.evaluate("new URL('nothing')")).rejects.toThrow("TypeError: Invalid URL: nothing");
  for (const text of [
    "new URL('http://a/' + long)",
    "new URLSearchParams(long)",
    "String(new URLSearchParams([['a', long]]))",
  ]) {
    await expect(page.evaluate(`const long = 'é'.repeat(2e6); ${text}`)).rejects.toThrow("The address is too long");
  }
});

test("the script fetches over http only, as the browser it names", async () => {
  const { page } = await running();
  const fetched = async (path: string, options?: unknown) => {
    const answer = await page.call("fetch", { url: new URL(path, service.url).href, options });
    const { status, body } = answer as { status: number; body: string };
    return { status, ...JSON.parse(body) };
  };
  const options = {
    method: "POST",
    impersonate: "chrome-mobile",
    headers: { Referer: "https://a.example/" },
    body: "ñ",
  };
  expect(await fetched("/echo", options)).toMatchObject({
    status: 200,
    method: "POST",
    body: "ñ",
    headers: { referer: "https://a.example/", "user-agent": expect.stringMatching(/Android.*Mobile Safari/) },
  });
  expect(await fetched("/moved")).toMatchObject({ status: 200, url: "/echo" });
  expect(await fetched("/missing")).toMatchObject({ status: 404 });
  for (const url of ["file:///etc/hostname", "data:,a", "http://127.0.0.1:1/"]) {
    await expect(page.call("fetch", { url })).rejects.toThrow();
  }
});

test("calls into the application are answered by the page that is there", async () => {
  const { core, page, leave } = await running();
  page.answerBridge = (payload) => ({ heard: payload });
  expect(await page.call("tell", [1])).toEqual({ heard: [1] });
  page.answerBridge = () => {
    throw new Error("Not now");
  };
  await expect(page.call("tell", 1)).rejects.toThrow("Not now");

  page.answerBridge = () => new Promise(() => {});
  await page.evaluate(
    'globalThis.fate = _MYAPP.requestDataJs(encodeURIComponent(\'{"nameFunc":"tell","args":1}\')).catch(String); 0',
  );
  leave();
  const next = open(core).page;
  expect(await next.start(false)).toEqual({ ok: true, error: "" });
  expect(await next.evaluate("fate")).toBe("Error: The application has gone away");
});

test.each([
  ["loops for ever", "loop", "without a pause", impatient],
  ["eats memory", "hog", "memory", patient],
])("a script that %s is stopped, and the next call finds a fresh runtime", async (_, method, reason, limits) => {
  const { page } = await running(limits);
  const other = page.call("wait", { ms: 60_000 });
  await Promise.all([expect(page.call(method)).rejects.toThrow(reason), expect(other).rejects.toThrow(reason)]);
  expect(await page.call("version")).toBe("one");
  expect(page.logged.join()).toContain(reason);
});

test("a restart changes the runtime only when the new script works", async () => {
  const { page } = await running(impatient);
  const begun = page.call("wait", { ms: 100, value: "old" });
  for (const [id, code] of [
    ["2", "throw new Error('broken')"],
    ["3", "globalThis._MYAPP = {}"],
    ["4", "for (;;);"],
  ] as const) {
    service.offer({ id, code });
    expect(await page.boot(folder)).toMatchObject({ ok: true, scriptId: BigInt(id) });
    expect(await page.start(true)).toEqual({ ok: false, error: expect.stringMatching(/./) });
    expect(await page.call("version")).toBe("one");
  }
  service.offer({ id: "5", code: script("five") });
  await page.boot(folder);
  const slow = page.call("wait", { ms: 100, value: "still answered" });
  expect(await page.start(true)).toEqual({ ok: true, error: "" });
  expect(await page.call("version")).toBe("five");
  expect(await Promise.all([begun, slow])).toEqual(["old", "still answered"]);
});

test("only a script that was signed is kept and served, without a network too", async () => {
  const { page } = open();
  for (const tamper of ["document", "script"] as const) {
    service.offer({ id: "1", code: script("forged"), tamper });
    expect(await page.boot(folder)).toMatchObject({
      ok: false,
      reason: "network",
      detail: expect.stringMatching(/sign/),
    });
    expect(await page.start(false)).toMatchObject({ ok: false });
  }
  service.offer({ id: "2", code: script("two") });
  await page.boot(folder);
  service.offer({ id: "3", code: script("three"), tamper: "script" });
  expect(await page.boot(folder)).toMatchObject({ ok: true, scriptId: 2n });

  await service.close();
  const later = open().page;
  expect(await later.boot(folder)).toMatchObject({ ok: true, scriptId: 2n });
  await later.start(false);
  expect(await later.call("version")).toBe("two");

  const [kept] = await readdir(join(folder, "engine_scripts", "stable"));
  const path = join(folder, "engine_scripts", "stable", kept!);
  await writeFile(path, (await readFile(path, "utf8")).replace("no such title", "other title"));
  expect(await open().page.boot(folder)).toMatchObject({ ok: false, reason: "network" });
});

test("a rejected script gives way to a good one, has another chance after an hour, and is the last resort", async () => {
  const { page } = open();
  const offer = async (scriptId: bigint) => {
    service.offer({ id: String(scriptId), code: script("") });
    expect(await page.boot(folder)).toMatchObject({ scriptId });
  };
  const reject = async (scriptId: bigint, next: bigint) => {
    page.send("RejectScriptReq", { channel: "stable", storageDir: folder, scriptId });
    expect(await page.boot(folder)).toMatchObject({ ok: true, scriptId: next });
  };
  const setRejectedAt = async (hoursAgo: number) => {
    const time = new Date(Date.now() - hoursAgo * 3_600_000);
    await utimes(join(folder, "engine_scripts", "stable", "rejected.json"), time, time);
  };
  await offer(1n);
  for (const broken of [2n, 3n, 4n]) {
    await offer(broken);
    await reject(broken, 1n);
    await setRejectedAt(1.1);
  }
  // As when the clock has been set back
  await setRejectedAt(-2);
  await offer(4n);
  await offer(5n);
  await reject(5n, 4n);
  await reject(4n, 1n);
  await reject(1n, 5n);
  await offer(6n);
  await reject(6n, 5n);
});

test("a script for other versions of the application is not served", async () => {
  const { page } = open();
  service.offer({ id: "1", code: script("new"), contract: { min: 8, max: 9 } });
  expect(await page.boot(folder)).toMatchObject({ ok: false, reason: "contract", scriptId: 0n });
  service.offer({ id: "2", code: script("old") });
  await page.boot(folder);
  service.offer({ id: "3", code: script("new"), contract: { min: 8, max: 9 } });
  expect(await page.boot(folder)).toMatchObject({ ok: true, scriptId: 2n });
});

test("whoever writes a script finds each fault with its line in the terminal, and no query of an address", async () => {
  const { page } = await running();
  await expect(page.call("fail")).rejects.toThrow();
  await expect(page.evaluate("throw 'no list'")).rejects.toThrow("no list");
  const url = "http://user:secret@127.0.0.1:1/a?token=secret";
  await expect(page.call("fetch", { url })).rejects.toThrow();
  await page.evaluate("console.log('asked', 'https://site.example/a#token=secret')");
  service.offer({ id: "2", code: "const a = 1;\nconst = 2;" });
  await page.boot(folder);
  await page.start(true);
  service.offer({ id: "3", code: "", url: "missing?token=secret" });
  await open().page.boot(join(folder, "empty"));
  await service.close();
  await open().page.boot(join(folder, "empty"));
  expect(told).toEqual([
    expect.stringMatching(/^Engine script: TypeError: no such title\n.*engine\.js:\d+/),
    "Engine script: no list",
    expect.stringMatching(
      /^Engine script: Error: The service can't be reached.* \(http:\/\/127.0.0.1:1\/a\)\n.*\n.*engine\.js:6/,
    ),
    "Engine script: asked https://site.example/a",
    expect.stringMatching(/^Engine script: SyntaxError: .*\n.*engine\.js:2/),
    `Engine script: The server answered 404 (${new URL("missing", service.url).href})`,
    `Engine script: The service can't be reached (ECONNREFUSED) (${service.url})`,
  ]);
});
