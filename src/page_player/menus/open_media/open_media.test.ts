/*
 * Runs `promptAndOpenMedia` with a test player and fake screens, and checks where an entry ends
 * up: in the given controller, on a new player page, with a handler, or refused with a message.
 * The tests go through `prompt`, whose dialog answers at once with a default entry that each test
 * overrides in part. The fake page notes its title in `pages` and disposes of the controller that
 * it takes over.
 */
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { platform } from "../../../platform/index.ts";
import type { TarvixDataSource } from "../../../player_kit/sources/data_source.ts";
import { memorySubtitleSource } from "../../../player_kit/sources/subtitle_source.ts";
import { currentSnackBar } from "../../../ui_kit/overlays/messages.ts";
import type { TarvixController } from "../../controller/tarvix_controller.ts";
import { createTestPlayer, film } from "../../controller/testing/test_player.ts";
import { type OpenMediaEntry, type OpenMediaOptions, promptAndOpenMedia } from "./open_media.ts";

const address = "https://films.example/b.mp4";
let player: Awaited<ReturnType<typeof createTestPlayer>>;
let pages: string[];

beforeEach(async () => {
  player = await createTestPlayer();
  pages = [];
});
afterEach(() => player.close());

/** Opens what the viewer enters; null: the prompt is cancelled. */
function prompt(entry: Partial<OpenMediaEntry> | null, options: Partial<OpenMediaOptions> = {}) {
  // Null passes through `&&` unchanged and reaches the dialog's answer as a cancel.
  const full = entry && {
    input: address,
    action: "play" as const,
    name: null,
    torrentBytes: null,
    subtitles: [],
    ...entry,
  };
  const screens = {
    showOpenMediaDialog: vi.fn(async () => full),
    showPlayerPage(controller: TarvixController, title: string) {
      pages.push(title);
      controller.dispose();
    },
  };
  // The options are spread last, so a test can replace the signal with one that has already ended.
  return promptAndOpenMedia({ screens, signal: new AbortController().signal, ...options });
}

test("what is entered takes the place of the film that plays, with the subtitles that came with it", async () => {
  const { controller } = player.open(film("https://films.example/a.mp4"));
  const subtitles = [memorySubtitleSource({ name: "b.srt", text: "" })];
  expect(await prompt({ subtitles }, { controller })).toBe(controller);
  expect(controller.state.dataSource.value).toMatchObject({ url: address, subtitles });
  // The film plays in the controller that was given, so no page may have opened.
  expect([controller.isPlaying, pages]).toEqual([true, []]);
});

test("without a player it opens in a new one, unless somebody else takes it", async () => {
  const taken: string[] = [];
  // Makes a handler that notes its name and the title it got. The answer matters for `onPlay`
  // alone; those of casting and downloading are ignored.
  const take = (does: string, answer?: boolean) => async (_: unknown, title: string) => {
    taken.push(`${does} ${title}`);
    return answer ?? false;
  };
  // Only the first two open a page: one has no handler, and the handler of the other answers
  // false. The rest are taken by a handler, aborted or cancelled.
  await prompt({});
  await prompt({ name: "B" }, { onPlay: take("play", false) });
  await prompt({}, { onPlay: take("play", true) });
  await prompt({ action: "cast" }, { onCast: take("cast") });
  await prompt({ action: "download" }, { onDownload: take("download") });
  await prompt({ action: "download", input: "magnet:?xt=urn:btih:a&dn=My+film" }, { onDownload: take("download") });
  await prompt({}, { signal: AbortSignal.abort() });
  await prompt(null);
  // A page is titled with the name or else the whole input.
  expect(pages).toEqual([address, "B"]);
  // Handlers get the shorter label instead: the name, the last part of the address, or the `dn` of
  // a magnet link, where the plus is read as a space.
  expect(taken).toEqual(["play B", "play b.mp4", "cast b.mp4", "download b.mp4", "download My film"]);
});

test("an address may be typed without its beginning, and a path when its file may be opened", async () => {
  const { directories, files } = platform();
  const path = `${directories.temporary}/film.mp4`;
  // The file has to exist, because a typed path is checked before it is opened.
  await files.write(path, "film");
  // Hosts with a name are completed with https, the numeric one with http; the path stays as it
  // is.
  const typed: Record<string, string> = {
    "www.example.com/a.mp4": "https://www.example.com/a.mp4",
    "films.example/b.mp4?c": "https://films.example/b.mp4?c",
    "192.168.1.5:8080/a.mp4": "http://192.168.1.5:8080/a.mp4",
    [path]: path,
  };
  const opened: string[] = [];
  // `push` answers the new length, so this is true each time: the entry counts as playing and no
  // page opens.
  const onPlay = async ({ url }: TarvixDataSource) => opened.push(url) > 0;
  for (const input of Object.keys(typed)) await prompt({ input }, { onPlay });
  expect(opened).toEqual(Object.values(typed));
});

test.each([
  [" ", "Media source cannot be empty."],
  ["hola", "This is neither a link nor a file. Choose a file with “Browse”."],
  ["/etc/passwd", "This file can only be opened by choosing it with “Browse”."],
  ["TEMPORARY/gone.mkv", "There is no file there. Look for it with “Browse”."],
  ["TEMPORARY/gone.torrent", "There is no file there. Look for it with “Browse”."],
])("%j is refused with its reason", async (input, reason) => {
  // The table is built before `beforeEach` has run, so the temporary directory is filled in here.
  expect(await prompt({ input: input.replace("TEMPORARY", platform().directories.temporary) })).toBeNull();
  expect(currentSnackBar.value?.options.text).toBe(`Video can't be played: ${reason}`);
  // The message is shared state; closing it keeps the next case from reading this one.
  currentSnackBar.value?.close();
});
