/*
 * Tests the service that runs an installed browser for the application, with real pages from a
 * local site and from the sample server. Most requests go through a pair of connected peers, as
 * application and host would talk, and share one service that is started before the tests and
 * closed after them. Tests that crash a browser or look at its profile folder start an
 * InstalledBrowser of their own, so that they don't disturb the shared one. The site notes each
 * request in asked, which tests empty before they rely on it.
 */
import { existsSync } from "node:fs";
import { mkdir, mkdtemp, readFile, rm, symlink, writeFile } from "node:fs/promises";
import { createServer, type RequestListener } from "node:http";
import type { AddressInfo } from "node:net";
import { tmpdir } from "node:os";
import { dirname, join } from "node:path";
import { afterAll, beforeAll, expect, inject, test, vi } from "vitest";
import { folderForBrowser } from "../host/browser/browser_folder.ts";
import { createBrowserService } from "../host/browser/index.ts";
import { InstalledBrowser } from "../host/browser/installed_browser.ts";
import { mediaCatalogue } from "../sample/media/index.ts";
import type { BrowserCalls, ViewEvent, WebPageRequest } from "../src/shared/browser_service.ts";
import { channelNames } from "../src/shared/channel_names.ts";
import { type ChannelPeer, connectPeers } from "../src/shared/host_protocol/index.ts";

type Loading = Partial<BrowserCalls["loadUnseen"]["args"]>;

const sample = new URL(String(inject("sampleSettings").engineUrl)).origin;
/**
 * A clip that needs no special headers, so that a plain page can play it.
 */
const clip = mediaCatalogue.find(({ kind, headers }) => kind === "mp4" && !headers)!;
/**
 * Gives null until a video has an address; a shown page goes on until its script finds something
 * other than that.
 */
const findVideo = 'document.querySelector("video")?.currentSrc || null';
const size = { width: 400, height: 300, scale: 1, isTouch: false };

const asked: string[] = [];
/**
 * Pages that each misbehave or report in one way. "/silent" never answers, so loading it can't end
 * by itself; "/loop" arrives but never lets go of its thread.
 */
const pages: Readonly<Record<string, RequestListener>> = {
  "/silent": () => {},
  "/loop": (_, response) => response.end("<p>Loop</p><script>for (;;);</script>"),
  "/headers": ({ headers }, response) => {
    // JSON leaves out undefined values, so a missing x-own is turned into null to stay visible in
    // the text.
    const { referer, "x-own": own = null, "user-agent": agent } = headers;
    response.end(`<img src="/picture"><p>${JSON.stringify({ referer, own, agent })}</p>`);
  },
  "/picture": ({ headers }, response) => {
    // Tells whether the header meant for the page has leaked to a picture inside it.
    asked.push(`picture ${headers["x-own"] ?? "without"}`);
    response.end();
  },
  "/pushy": (_, response) => {
    // Tries a question, a window, a permission and a download, one after the other. An alert that
    // nobody closed would stop the script at its first line.
    const script = `
      alert("Hello");
      open("/window");
      Notification.requestPermission().then((answer) => document.body.append(answer));
      onload = () => (location = "/download");
    `;
    response.end(`<body><script>${script}</script>`);
  },
  "/download": (_, response) => {
    response.setHeader("Content-Disposition", "attachment; filename=file.txt");
    response.end("file");
  },
};
const site = createServer((request, response) => {
  asked.push(request.url!);
  response.setHeader("Content-Type", "text/html");
  const page = pages[request.url!];
  if (page) page(request, response);
  else response.end();
});

/**
 * A path is taken to be on the local site, whose port is known only once it listens; a full
 * address stays as it is.
 */
const pageOf = (url: string, more: Partial<WebPageRequest> = {}): WebPageRequest => {
  const origin = `http://localhost:${(site.address() as AddressInfo).port}`;
  return { url: url.startsWith("/") ? origin + url : url, headers: {}, userAgent: null, language: "es-ES", ...more };
};

/**
 * The service is attached to one end of the pair, and the tests call from the other. Its profile
 * goes below the temporary folder, so folder must be set before this is called.
 */
function connect(browserPath: string) {
  const service = createBrowserService({ browserPath, profileFolder: join(folder, "first"), log: () => {} });
  const onFault = () => {};
  const [application, host] = connectPeers({ onFault }, { onFault });
  return { service, application, detach: service.attach(host) };
}

let folder: string;
let service: ReturnType<typeof connect>["service"];
let application: ChannelPeer;
let detach: () => void;

beforeAll(async () => {
  folder = await mkdtemp(join(tmpdir(), "lumora-test-"));
  await new Promise<void>((listening) => site.listen(0, listening));
  ({ service, application, detach } = connect(inject("browserPath")));
});

// The browser is closed before its profile's folder is removed, so that it no longer writes there.
// Open connections are cut because "/silent" has left some without an answer.
afterAll(async () => {
  detach();
  await service.close();
  site.closeAllConnections();
  site.close();
  await rm(folder, { recursive: true });
});

/**
 * Whatever a test passes replaces the defaults. With a page of its own, the url is not used.
 */
const load = (url: string, { page, ...more }: Loading = {}) =>
  application.call(channelNames.browser, "loadUnseen", {
    page: page ?? pageOf(url),
    script: null,
    timeoutMs: 20_000,
    ...more,
  });

test("An unseen page gives what its own code has made", async () => {
  const address = `${sample}/pages/scripted/${clip.id}`;
  expect(await load(address, { script: findVideo })).toEqual({
    url: address,
    html: expect.stringContaining(`src="${clip.path}"`),
    result: sample + clip.path,
  });
});

// The two loops differ in where they run: "/loop" blocks while the page loads, the other in the
// script that is evaluated afterwards. 9e6 characters are refused as a result, while the browser
// goes on.
test.each([
  ["file:///etc/passwd", {}, "invalid"],
  ["http://localhost:1/", {}, "unreachable"],
  ["/silent", { timeoutMs: 1000 }, "timeout"],
  ["/loop", { timeoutMs: 1500 }, "timeout"],
  ["/headers", { script: "for (;;);", timeoutMs: 1500 }, "timeout"],
  ["/headers", { script: "nothing.here" }, "script_failed"],
  ["/headers", { script: "'x'.repeat(9e6)" }, "too_large"],
  ["chrome://crash", {}, "invalid"],
])("%s with %o fails as %s", async (url, more, code) => {
  await expect(load(url, more)).rejects.toMatchObject({ code });
});

test("Headers go with the page's own request alone, and nothing in the page learns that it is unseen", async () => {
  asked.length = 0;
  const headers = { Referer: "https://site.example/", "X-Own": "1" };
  const script = "document.querySelector('p').textContent";
  // The page's text is the JSON of the headers that the site has received, so this checks what was
  // really sent.
  const { result } = (await load("", { page: pageOf("/headers", { headers }), script })) as { result: string };
  expect(JSON.parse(result)).toEqual({
    referer: "https://site.example/",
    own: "1",
    agent: expect.not.stringContaining("Headless"),
  });
  expect(asked).toContain("picture without");
});

test("New windows, questions and downloads are refused, and the page goes on", async () => {
  asked.length = 0;
  // Half a second gives the page time to try everything. "denied" is the answer to its request for
  // notifications, and the only text in the body, so the script got past the alert and the
  // download did not replace the page.
  const { result } = (await load("/pushy", {
    script: "new Promise((done) => setTimeout(() => done(document.body.innerText), 500))",
  })) as { result: string };
  expect(result).toBe("denied");
  expect(asked).not.toContain("/window");
});

test("More pages than may be open at once wait for their turn", async () => {
  // Each script is just its own number, so a result delivered to the wrong caller would show.
  const loaded = await Promise.all(Array.from({ length: 10 }, (_, index) => load("/headers", { script: `${index}` })));
  expect(loaded).toMatchObject(Array.from({ length: 10 }, (_, result) => ({ result })));
});

function openView(view: string, page: WebPageRequest, script: string | null) {
  const events: ViewEvent[] = [];
  // Listening starts before the view is opened, so that its first events can't be missed.
  const stop = application.listen(channelNames.browser, {
    data(event) {
      const told = event as ViewEvent;
      // The channel carries the events of all views.
      if (told.view !== view) return;
      events.push(told);
      if (told.kind === "picture") {
        void application.call(channelNames.browser, "pictureSeen", { view, picture: told.picture });
      }
    },
  });
  void application.call(channelNames.browser, "openView", { view, page, script, size });
  // Polls for the newest event of a kind, as progress and pictures come repeatedly and only the
  // latest state counts.
  const heard = <K extends ViewEvent["kind"]>(kind: K) =>
    expect.poll(() => events.findLast((event) => event.kind === kind));
  return { heard, stop };
}

test("A shown page comes as pictures, takes clicks, and ends when its script finds something", async () => {
  const { heard, stop } = openView("door", pageOf(`${sample}/pages/door/${clip.id}`), findVideo);
  await heard("progress").toMatchObject({ value: 1 });
  await heard("picture").toMatchObject({ jpeg: expect.stringMatching(/^\/9j\//) });
  const input = { kind: "mouse", x: 100, button: "left", buttons: 1, clickCount: 1, modifiers: 0 };
  // The button stands somewhere below the title.
  for (let y = 100; y < 300; y += 15) {
    for (const type of ["mousePressed", "mouseReleased"]) {
      await application.call(channelNames.browser, "sendInput", { view: "door", input: { ...input, type, y } });
    }
  }
  await heard("found").toMatchObject({ page: { result: sample + clip.path } });
  stop();
});

test("A script that can never run ends the view", async () => {
  // A lone bracket is a syntax error, so trying again on a later state of the page could not help.
  const { heard, stop } = openView("malformed", pageOf("/headers"), "(");
  await heard("failed").toMatchObject({ code: "script_failed" });
  stop();
});

test("A crash ends what the page was asked, and costs no other page; no profile stays", async () => {
  const profileFolder = join(folder, "second");
  // Stands for what a host leaves behind when it is killed before it can clean up.
  const leftByKilledHost = join(profileFolder, "left");
  await mkdir(profileFolder);
  await writeFile(leftByKilledHost, "");
  const browser = new InstalledBrowser({ browserPath: inject("browserPath"), profileFolder, log: () => {} });
  const [crashing, other] = await Promise.all([1, 2].map(() => browser.openPage(pageOf("/headers"), size)));
  // Opening a page has emptied the old profile folder and made it anew.
  expect([profileFolder, leftByKilledHost].map(existsSync)).toEqual([true, false]);
  await Promise.all([crashing!.load(), other!.load()]);
  // This promise never settles by itself; only the crash can end the wait. It has to be pending
  // before the crash is asked for.
  const waiting = crashing!.evaluate("new Promise(() => {})");
  // The page can't be relied on to answer the request that crashes it, and a rejection nobody
  // handles would fail the run.
  crashing!.call("Page.crash").catch(() => {});
  await expect(waiting).rejects.toMatchObject({ code: "crashed" });
  expect(await other!.evaluate("1 + 1")).toBe(2);
  await browser.close();
  // After close() a page is refused with another code than after a crash, which tells the end of
  // the browser from the end of one page.
  await expect(other!.evaluate("1 + 1")).rejects.toMatchObject({ code: "browser_failed" });
  expect(existsSync(profileFolder)).toBe(false);
});

test.skipIf(process.platform !== "linux")(
  "A browser packed as a snap gets a profile that it can reach, and keeps its user's",
  async () => {
    const home = join(folder, "home");
    const ofUser = join(home, "snap/chromium/common/chromium/Default/Cookies");
    await mkdir(dirname(ofUser), { recursive: true });
    await writeFile(ofUser, "the user's");
    // The path given to the browser is a link to a file called snap, as with real snap packages.
    // Here that file is a script that passes its arguments on to the real browser.
    const [snap, browserPath] = [join(folder, "snap"), join(folder, "chromium")];
    await writeFile(snap, `#!/bin/sh\nexec "${inject("browserPath")}" "$@"`, { mode: 0o755 });
    await symlink(snap, browserPath);
    // The user's folder is looked for below HOME, so the test sets up one of its own and leaves
    // the real one alone.
    vi.stubEnv("HOME", home);
    const profileFolder = join(folder, "third");
    const browser = new InstalledBrowser({ browserPath, profileFolder, log: () => {} });
    const page = await browser.openPage(pageOf("/headers"), size);
    await page.load();
    // The profile is not put where it was asked for, but in the place folderForBrowser names for
    // this path.
    expect(existsSync(profileFolder)).toBe(false);
    expect(existsSync(folderForBrowser(browserPath, profileFolder))).toBe(true);
    await browser.close();
    expect(existsSync(folderForBrowser(browserPath, profileFolder))).toBe(false);
    // Removing the profile must not touch the cookies that lie in the user's own folder.
    expect(await readFile(ofUser, "utf8")).toBe("the user's");
    vi.unstubAllEnvs();
  },
);

test("A page that floods the host costs its browser, and the next page gets another", async () => {
  await expect(load("/headers", { script: "'\\0'.repeat(2e7)" })).rejects.toMatchObject({ code: "browser_failed" });
  expect(await load("/headers", { script: "1 + 1" })).toMatchObject({ result: 2 });
});

test("Without a browser it says what is missing", async () => {
  // Connecting does not fail although the path leads nowhere; the error comes with the first page
  // asked for.
  const without = connect("/nowhere/chromium");
  const request = { page: pageOf("/headers"), script: null, timeoutMs: 5000 };
  await expect(without.application.call(channelNames.browser, "loadUnseen", request)).rejects.toMatchObject({
    code: "browser_missing",
    message: expect.stringContaining("browserPath"),
  });
  await without.service.close();
});
