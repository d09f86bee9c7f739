/*
 * Drives a running application in a real browser and checks its video player from outside, by what
 * a user sees and by what the video element itself reports. The player lives in an iframe, so the
 * tests work on two levels: the outer page takes keys, history steps and window geometry, while a
 * frame locator reaches the buttons, panels and video inside. Each test starts its own
 * application, brings a medium to the screen, waits until frames are decoded and only then acts,
 * and closes the application last. Loading, seeking and gliding finish at unknown moments, so such
 * results are polled, while a plain expect marks what must hold at that instant.
 */
import type { FrameLocator, Page } from "playwright-core";
import { expect, inject, test } from "vitest";
import { type App, filmIsBeyond, inFront, startApp } from "../harness.ts";
import { buildPageScript } from "../page_script.ts";

/**
 * A type without a value on this side: the global exists only in the browser page, once the built
 * script has been evaluated there. Use it solely inside functions passed to page.evaluate.
 */
declare const nativePlayerPage: typeof import("../pages/native_player_page.ts");

/**
 * A frame locator is resolved anew on each use, so one obtained before a reload or a second
 * opening goes on working with the iframe that is there then.
 */
const playerIn = (page: Page) => page.frameLocator("iframe.native-player");

/** Seconds, and whether it stands still. */
const playback = (player: FrameLocator) =>
  player.locator("video").evaluate((video: HTMLVideoElement) => ({
    at: video.currentTime,
    isPaused: video.paused,
    frames: video.getVideoPlaybackQuality().totalVideoFrames,
    soundBytes: (video as unknown as { webkitAudioDecodedByteCount: number }).webkitAudioDecodedByteCount,
  }));

/**
 * Goes from the poster list through the details page to the player. It returns as soon as the
 * video element is attached, which says nothing about playback, so callers poll the frame count
 * before they rely on a position. hasText matches part of the text, hence first().
 */
async function openTitle({ page }: App, name: string) {
  await inFront(page).locator(".poster-card img").first().waitFor();
  await inFront(page).locator(`.poster-card[data-key]`, { hasText: name }).first().click();
  await inFront(page).locator(".details-primary-action", { hasText: "Ver ahora" }).click();
  await playerIn(page).locator("video").waitFor({ state: "attached" });
  return playerIn(page);
}

test("a film plays with picture and sound; left at 1:05, it goes on from 1:00 after a restart", async () => {
  const app = await startApp();
  const lines: string[] = [];
  // Must be registered before the title is opened, since messages logged earlier are not delivered
  // later.
  app.page.on("console", (message) => lines.push(message.text()));
  await app.page.getByRole("button", { name: "Omitir" }).click();
  const player = await openTitle(app, "Vértice");
  await expect.poll(async () => (await playback(player)).frames).toBeGreaterThan(20);
  const first = await playback(player);
  expect(first.soundBytes).toBeGreaterThan(0);
  // A second, higher count shows that decoding goes on and did not stop after a first burst.
  await expect.poll(async () => (await playback(player)).frames).toBeGreaterThan(first.frames + 10);

  const opened = lines.find((line) => line.startsWith("[Native player] open: "));
  // Takes what stands between the first and second ": " and counts its parts: "open: a, b" would
  // give 2. A value that itself contains ": " or ", " changes the result.
  expect(opened?.split(": ")[1]?.split(", ")).toHaveLength(34);

  await app.page.keyboard.press("k");
  await player.locator("video").evaluate((video: HTMLVideoElement) => {
    video.currentTime = 65.2;
  });
  await player.locator("time", { hasText: "1:05" }).waitFor();
  // Leaves from 65.2 seconds. The clock was awaited first, so the player has taken note of the new
  // position before it closes.
  await player.getByRole("button", { name: "Volver" }).click();
  await app.page.locator("iframe.native-player").waitFor({ state: "hidden" });
  await app.page.goBack();
  await inFront(app.page).locator(".poster-card[data-key]").first().waitFor();

  // The host restarts before the page is reopened, so the position found afterwards has outlived
  // both.
  await app.restartHost();
  await app.reopenPage();
  const again = await openTitle(app, "Vértice");
  await expect.poll(async () => (await playback(again)).frames).toBeGreaterThan(0);
  const { at } = await playback(again);
  // The two checks together allow 60 up to just below 65. Resuming exactly at 65.2 would pass the
  // first and fail the second, and starting from 0 fails the first.
  expect(Math.floor(at / 10)).toBe(6);
  expect(at).toBeLessThan(65);
  await app.close();
});

test("a film goes on where it was after a reload, and after a source that is a web page; back closes a panel, then the player", async () => {
  const app = await startApp();
  const { page } = app;
  await page.getByRole("button", { name: "Omitir" }).click();
  const player = await openTitle(app, "Vértice");
  await expect.poll(async () => (await playback(player)).frames).toBeGreaterThan(0);
  await page.keyboard.press("8");
  await filmIsBeyond(player, 74);
  await page.reload();
  // Nothing seeks after the reload, so a position beyond 74 can only come from the place that was
  // kept.
  await expect.poll(async () => (await playback(player)).at).toBeGreaterThan(74);
  // The browser may want a tap now
  if ((await playback(player)).isPaused) await player.getByRole("button", { name: "Toca para reproducir" }).click();
  await expect.poll(async () => (await playback(player)).isPaused).toBe(false);

  await player.getByRole("button", { name: "Fuentes" }).click();
  await player.getByRole("button", { name: "Delta" }).first().click();
  // This button is looked up in the outer page, not in the player: the chosen source opens there,
  // and closing it must let the film run on.
  await page.getByRole("button", { name: "Cerrar" }).click();
  await expect.poll(async () => (await playback(player)).isPaused).toBe(false);

  for (let presses = 0; presses < 20; presses++) await page.keyboard.press("Tab");
  // While the focus is anywhere inside an iframe, the outer document reports the iframe element as
  // active. Twenty presses of Tab must therefore not have led out of the player.
  expect(await page.evaluate(() => document.activeElement?.className)).toBe("native-player");

  await page.mouse.move(300, 300);
  await player.getByRole("button", { name: "Audio" }).click();
  await page.goBack();
  // Waiting here separates the two steps back: the first may take away only the panel, the second
  // the player, with the details page left in front.
  await player.locator(".panel").waitFor({ state: "detached" });
  await page.goBack();
  await page.locator("iframe.native-player").waitFor({ state: "hidden" });
  await inFront(page).locator(".details-primary-action").waitFor();
  await app.close();
});

test("the next episode follows at the same speed, and each keeps its own place; the mini window ends with the application", async () => {
  const app = await startApp();
  const { page } = app;
  await page.getByRole("button", { name: "Omitir" }).click();
  await page.locator(".poster-card[data-key*=night-line]").first().click();
  // Builds the locator on each call, because the list is looked at again after the player has
  // covered it.
  const episode = (name: string) => page.locator(".series-seasons .media-list-card", { hasText: name }).first();
  await episode("Cabecera de línea").click();
  const player = playerIn(page);
  await expect.poll(async () => (await playback(player)).frames).toBeGreaterThan(0);
  await player.locator("video").evaluate((video: HTMLVideoElement) => {
    video.currentTime = 50;
  });
  await player.locator("time", { hasText: "0:50" }).waitFor();
  const speed = () => player.locator("video").evaluate((video: HTMLVideoElement) => video.playbackRate);
  await page.keyboard.press(">");
  await page.mouse.move(200, 300);
  await player.getByRole("button", { name: "Episodio siguiente" }).click();
  await player.getByRole("heading", { name: "Parada solicitada" }).waitFor();
  await expect.poll(async () => (await playback(player)).at).toBeGreaterThan(0);
  // The previous episode stood at 50 seconds, so a position below 30 shows that it was not carried
  // over, whereas the speed of 1.25 on the next line was.
  expect((await playback(player)).at).toBeLessThan(30);
  expect(await speed()).toBe(1.25);
  await player.getByRole("button", { name: "Volver" }).click();
  const watched = episode("Cabecera de línea").locator(".watch-progress");
  // Matches 5 followed by another digit, with or without a space after the colon: "--watched:52%"
  // passes, "--watched: 5%" does not. The episode was left shortly after 50 seconds.
  await expect.poll(() => watched.getAttribute("style")).toMatch(/--watched: ?5\d/);

  await episode("Cabecera de línea").click();
  await expect.poll(async () => (await playback(player)).frames).toBeGreaterThan(0);
  // Opened from the list instead of through the next-episode button, the episode starts at normal
  // speed again.
  expect(await speed()).toBe(1);
  await page.keyboard.press("i");
  await inFront(page).locator(".series-seasons").waitFor();
  // With the film in the mini window, going back moves through the application itself: first to
  // the posters, then to the question whether to leave.
  await page.goBack();
  await inFront(page).locator(".poster-card").first().waitFor();
  await page.goBack();
  await page.getByRole("button", { name: "Sí, salir" }).click();
  await page.getByRole("heading", { name: "Lumora se ha cerrado" }).waitFor();
  await page.locator("iframe.native-player").waitFor({ state: "hidden" });
  await app.close();
});

test("who has the screen read aloud gets hidden controls back, which stay while one of them has the focus", async () => {
  const app = await startApp();
  const { page } = app;
  await page.getByRole("button", { name: "Omitir" }).click();
  const player = await openTitle(app, "Vértice");
  const reveal = player.getByRole("button", { name: "Mostrar los controles" });
  await reveal.waitFor({ state: "attached" });
  // Focusing this button is enough; it is not pressed. The focus must then move on to the position
  // slider, visibly.
  await reveal.focus();
  const position = player.getByRole("slider", { name: "Posición" });
  await expect.poll(() => position.evaluate((bar) => bar.matches(":focus-visible"))).toBe(true);
  const { at } = await playback(player);
  // Longer than they stay by themselves
  await expect.poll(async () => (await playback(player)).at).toBeGreaterThan(at + 6);
  // count() does not wait, so this tells whether the controls are still showing at this very
  // moment.
  expect(await reveal.count()).toBe(0);
  await page.keyboard.press("Escape");
  await reveal.waitFor({ state: "attached" });
  await app.close();
});

test("on a phone the mini window lies below what the application asks", async () => {
  const app = await startApp({ viewport: { width: 390, height: 844 } });
  const { page } = app;
  await page.getByRole("button", { name: "Omitir" }).click();
  const player = await openTitle(app, "Vértice");
  await expect.poll(async () => (await playback(player)).frames).toBeGreaterThan(0);
  await page.keyboard.press("i");
  // Playwright clicks only where the target itself would receive the event. A mini window lying
  // over this button or the dialog would make these clicks time out.
  await inFront(page).getByRole("button", { name: "Más opciones" }).click();
  await page.getByRole("dialog").getByRole("button", { name: "Añadir a favoritos" }).click();
  await inFront(page).getByRole("button", { name: "Eliminar de favoritos" }).waitFor();
  expect((await playback(player)).isPaused).toBe(false);
  await app.close();
});

test("by finger: a double tap in the middle only shows the controls; the mini window is moved and tapped large", async () => {
  const app = await startApp({ viewport: { width: 390, height: 844 }, touch: true });
  const { page } = app;
  await page.getByRole("button", { name: "Omitir" }).tap();
  const player = await openTitle(app, "Vértice");
  await expect.poll(async () => (await playback(player)).frames).toBeGreaterThan(0);
  const bars = player.locator(".player[data-bars]");
  // The attribute is part of the selector, so "detached" means that the bars are hidden, not that
  // the player is gone. Without this wait, bars still showing from the start would satisfy the
  // check after the taps.
  await bars.waitFor({ state: "detached" });
  // The middle of the 390 by 844 viewport.
  for (let tap = 0; tap < 2; tap++) await page.touchscreen.tap(195, 422);
  await bars.waitFor();
  expect((await playback(player)).isPaused).toBe(false);

  await page.keyboard.press("i");
  const frame = page.locator("iframe.native-player");
  const boxOf = async () => (await frame.boundingBox())!;
  await expect.poll(async () => (await boxOf()).width).toBeLessThan(300);
  const { x, y, height } = await boxOf();
  // Playwright's touchscreen offers only a tap, so the drag is sent as raw touch events over the
  // DevTools protocol, which ties this test to Chromium.
  const touches = await page.context().newCDPSession(page);
  for (const [type, byY] of [
    ["touchStart", 0],
    ["touchMove", -150],
    ["touchMove", -300],
    ["touchEnd", null],
  ] as const) {
    // The finger lands 20 pixels inside the lower left corner. For a box with y 600 and height 150
    // it goes from 730 to 580 to 430. A touchEnd must carry no points.
    const touchPoints = byY === null ? [] : [{ x: x + 20, y: y + height - 20 + byY }];
    await touches.send("Input.dispatchTouchEvent", { type, touchPoints });
    // After a flick the browser takes the next tap for the one that stops it
    await page.waitForTimeout(100);
  }
  // Shared with isThere, which renews it on each round, so the tap below aims at the last measured
  // place.
  let moved = await boxOf();
  // It glides to its place
  const isThere = async () => {
    // Settled means two measurements 300 ms apart with the same y, and more than 200 pixels above
    // the start. The second condition rules out a window that never moved.
    const before = moved;
    await page.waitForTimeout(300);
    moved = await boxOf();
    return moved.y === before.y && moved.y < y - 200;
  };
  await expect.poll(isThere).toBe(true);
  await page.touchscreen.tap(moved.x + 20, moved.y + height - 20);
  // The full viewport width: the tap has made the player large again.
  await expect.poll(async () => (await boxOf()).width).toBe(390);
  await app.close();
});

test("on a TV the remote's keys alone lead everywhere, and back out step by step", async () => {
  const app = await startApp({ tv: true });
  const { page } = app;
  const film = page.locator(".poster-card[data-key*=vertex]").first();
  await film.waitFor();
  // The only focus set by script; from here on the keys must move it.
  await film.focus();
  await page.keyboard.press("Enter");
  await page.locator(".title-details-screen [data-key=play]").waitFor();
  await expect
    .poll(() => page.evaluate(() => document.activeElement?.closest("[data-key]")?.getAttribute("data-key")))
    .toBe("play");
  await page.keyboard.press("Enter");
  const player = playerIn(page);
  await expect.poll(async () => (await playback(player)).frames).toBeGreaterThan(0);
  const view = player.locator(".player");
  const focused = player.locator(":focus");

  // Back hides the bars first
  await view.and(player.locator("[data-bars=shown]")).waitFor();
  await page.keyboard.press("Escape");
  // and() demands both selectors of the same element, so the player must still be there, but
  // without its bars.
  await view.and(player.locator(":not([data-bars])")).waitFor();

  // With the bars hidden, the right arrow moves the film instead of the focus, and Enter pauses
  // and resumes it.
  for (let presses = 0; presses < 3; presses++) await page.keyboard.press("ArrowRight");
  await expect.poll(async () => (await playback(player)).at).toBeGreaterThan(29);
  await page.keyboard.press("Enter");
  await expect.poll(async () => (await playback(player)).isPaused).toBe(true);
  await page.keyboard.press("Enter");
  await expect.poll(async () => (await playback(player)).isPaused).toBe(false);

  await page.keyboard.press("ArrowDown");
  await expect.poll(() => focused.getAttribute("role")).toBe("slider");
  await page.keyboard.press("ArrowDown");
  // Walks until the wanted button has the focus. If it is never reached, the loop runs until the
  // test times out.
  while ((await focused.textContent()) !== "Subtítulos") await page.keyboard.press("ArrowRight");
  await page.keyboard.press("Enter");
  // The panel opens with "Ninguno" focused, so one step down and Enter choose the first track,
  // whose lines must then appear.
  await expect.poll(() => focused.textContent()).toBe("Ninguno");
  await page.keyboard.press("ArrowDown");
  await page.keyboard.press("Enter");
  await player.locator(".subtitles__lines p").first().waitFor();

  while ((await focused.textContent())?.trim() !== "Aspecto y sincronización") await page.keyboard.press("ArrowDown");
  await page.keyboard.press("Enter");
  await player.getByRole("heading", { name: "Aspecto y sincronización" }).waitFor();
  await page.keyboard.press("Escape");
  await player.getByRole("heading", { name: "Subtítulos" }).waitFor();
  // Leaving the inner panel puts the focus back on the entry that led into it, not at the top of
  // the list.
  expect((await focused.textContent())?.trim()).toBe("Aspecto y sincronización");
  await page.keyboard.press("Escape");

  // The tracks of another source come late into the open panel
  await page.keyboard.press("ArrowLeft");
  await page.keyboard.press("Enter");
  await player.getByRole("heading", { name: "Fuentes" }).waitFor();
  await page.keyboard.press("ArrowDown");
  const address = () => player.locator("video").evaluate((video: HTMLVideoElement) => video.currentSrc);
  // Read before the source is chosen, as the change of address is the sign that the new one has
  // been taken.
  const before = await address();
  await page.keyboard.press("Enter");
  await page.keyboard.press("a");
  await expect.poll(address).not.toBe(before);
  await expect.poll(async () => (await playback(player)).frames).toBeGreaterThan(0);
  // The audio panel was opened by key right after the choice of source, so the focus has to settle
  // on a track that may arrive after the panel.
  await expect.poll(() => focused.textContent()).toBe("Español");
  // Three steps back, each awaited before the next: the panel, the bars, the player.
  await page.keyboard.press("Escape");
  await player.locator(".panel").waitFor({ state: "detached" });
  await page.keyboard.press("Escape");
  await view.and(player.locator(":not([data-bars])")).waitFor();
  await page.keyboard.press("Escape");
  await page.locator("iframe.native-player").waitFor({ state: "hidden" });
  await page.locator(".title-details-screen [data-key=play]").waitFor();
  await app.close();
});

test("its channel: another medium without reopening, the mini window, the application above it, the end", async () => {
  const script = await buildPageScript("native_player_page.ts", "nativePlayerPage");
  const app = await startApp();
  const { page } = app;
  // Defines the nativePlayerPage global in the page; connect has to follow before any call is
  // made.
  await page.evaluate(script);
  await page.evaluate(() => nativePlayerPage.connect());
  // Only the origin of this sample setting is used; the media paths are appended to it.
  const { origin } = new URL(String(inject("sampleSettings").tmdbImageUrl));
  const call = (...given: Parameters<typeof nativePlayerPage.call>) =>
    page.evaluate((given) => nativePlayerPage.call(...given), given);
  // launch runs inside the page, so only the method, the address and plain extra values cross
  // over. The const tuple keeps the method's literal type for call.
  const start = (method: "open" | "load", path: string, more = {}) =>
    page.evaluate(([method, url, more]) => nativePlayerPage.call(method, nativePlayerPage.launch(url, more)), [
      method,
      `${origin}${path}`,
      more,
    ] as const);
  const told: { type: string }[] = [];
  const hear = async (type: string) => {
    await expect
      .poll(async () => {
        told.push(...(await page.evaluate(() => nativePlayerPage.takeReports())));
        return told.some((report) => report.type === type);
      })
      .toBe(true);
    // Empties the whole list and returns the latest report of the wanted type. Reports of other
    // types gathered so far are dropped too, so wait for events in the order in which they come.
    return told.splice(0).findLast((report) => report.type === type);
  };
  const player = playerIn(page);

  // Longer than the film: it begins at its start
  await start("open", "/media/films/sierra.mp4", { startPositionMs: 900_000 });
  expect(await hear("initialized")).toMatchObject({ durationMs: 100_011 });
  expect((await playback(player)).at).toBeLessThan(50);
  // A mark on the element itself. It is still found after the load below only if the same video
  // element was kept for the new medium.
  await player.locator("video").evaluate((video) => video.setAttribute("data-first", ""));
  await start("load", "/media/films/bahia.mp4", { startPositionMs: 70_000 });
  await hear("initialized");
  expect(Math.floor((await playback(player)).at / 10)).toBe(7);
  expect(await player.locator("video[data-first]").count()).toBe(1);

  expect(await call("minimize")).toBe(true);
  expect(await hear("mini")).toEqual({ type: "mini", showing: true });
  const frame = page.locator("iframe.native-player");
  const corner = (await frame.boundingBox())!;
  expect(corner.width).toBeLessThan(500);
  await call("miniLayout", { keepClear: [[0, 700, 1280, 800]], bottomInset: null });
  // The reserved strip begins at y 700, so the window's lower edge, its new top plus the height
  // measured before, may not pass that line.
  expect((await frame.boundingBox())!.y + corner.height).toBeLessThanOrEqual(700);
  await call("adShowing", true);
  // The pause must be in effect once the call returns, so it is read without polling; resuming may
  // take a moment.
  expect((await playback(player)).isPaused).toBe(true);
  await call("adShowing", false);
  await expect.poll(async () => (await playback(player)).isPaused).toBe(false);

  const isOutside = () => player.locator("video").evaluate((video) => video.matches(":picture-in-picture"));
  await player.getByRole("button", { name: "Sobre otras ventanas" }).click();
  await expect.poll(isOutside).toBe(true);
  await start("open", "/media/gone.mp4", { adopt: true });
  await hear("initialized");
  await expect.poll(isOutside).toBe(false);
  // The frame fills the whole viewport again, after the film has come back from
  // picture-in-picture.
  expect(await frame.boundingBox()).toEqual({ x: 0, y: 0, width: 1280, height: 800 });
  const focused = player.locator(":focus");
  await page.keyboard.press("ArrowDown");
  await focused.and(player.locator(".seek-bar")).waitFor();
  await page.keyboard.press("ArrowDown");
  await expect.poll(() => focused.textContent()).toBe("Subtítulos");
  await call("showApp");
  // Showing the application both hides the player and pauses it. After resume, the focus must be
  // on the same button as before.
  expect([await frame.isVisible(), (await playback(player)).isPaused]).toEqual([false, true]);
  await page.waitForTimeout(100);
  await call("resume");
  await expect.poll(() => focused.textContent()).toBe("Subtítulos");
  await expect.poll(async () => (await playback(player)).isPaused).toBe(false);

  await start("load", "/media/adaptive/master.m3u8", { quality: "low" });
  // The decoded height shows which variant of the adaptive stream was really chosen.
  await expect.poll(() => player.locator("video").evaluate((video: HTMLVideoElement) => video.videoHeight)).toBe(240);

  await start("load", "/media/faults/dead.mp4");
  expect(await hear("error")).toMatchObject({ name: expect.stringMatching(/^ERROR_CODE_/) });
  await player.getByRole("button", { name: "Reintentar" }).waitFor();
  await call("close");
  await hear("closed");
  expect(await frame.isVisible()).toBe(false);
  // Emptied in place before closing, because the dead medium was requested on purpose and may have
  // left errors here.
  app.errors.length = 0;
  await app.close();
});

test("a film that comes from peers alone plays, also far from its beginning", async () => {
  const app = await startApp();
  await app.page.getByRole("button", { name: "Omitir" }).click();
  const player = await openTitle(app, "Corre, Abril");
  await expect.poll(async () => (await playback(player)).frames).toBeGreaterThan(20);
  await app.page.keyboard.press("8");
  await expect.poll(async () => (await playback(player)).at).toBeGreaterThan(30);
  // Counted after the jump, so the ten further frames must be decoded at the new place; a clock
  // that merely shows a later time is not enough.
  const { frames } = await playback(player);
  await expect.poll(async () => (await playback(player)).frames).toBeGreaterThan(frames + 10);
  await app.close();
});
