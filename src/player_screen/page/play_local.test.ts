/*
 * Plays a local file without a page and then begins a film, to check that the file's player ends
 * first and that its place is kept. The scripted title records the calls made to the player, which
 * show the order of opening and closing. Reports sent before and after the change tell whose
 * position is saved.
 */
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { loadPlaybackProgress } from "../../player_kit/memory/playback_progress.ts";
import { defaultBuffering } from "../../player_kit/sources/buffering.ts";
import { createDataSource } from "../../player_kit/sources/data_source.ts";
import { ItemBox } from "../../shared/messages/index.ts";
import { createScriptedTitle } from "../testing/scripted_title.ts";
import { playLocalInNativePlayer } from "./play_local.ts";

let title: Awaited<ReturnType<typeof createScriptedTitle>>;
beforeEach(async () => {
  title = await createScriptedTitle();
});
afterEach(() => title.close());

const film = ItemBox.make({ id: "1", title: "Órbita", type: "movie", updatedAt: 0, idProvPairsSlug: "{}" });
const file = createDataSource({ type: "file", url: "/films/boda.mp4", bufferingConfiguration: defaultBuffering });
const look = { title: "Boda", background: false };

test("a file plays without a page, keeps its place, and ends before another title begins", async () => {
  // The same source marked as a torrent is turned away at once, before anything is opened.
  expect(await playLocalInNativePlayer({ ...file, type: "torrent" }, look)).toBe(false);
  const playing = playLocalInNativePlayer(file, look);
  await vi.waitFor(() => expect(title.calls).toEqual(["open file:///films/boda.mp4"]));
  expect(title.launches[0]).toMatchObject({ managed: false, title: "Boda", startPositionMs: 0 });
  await title.report({ type: "progress", positionMs: 600_000, durationMs: 3_600_000, bufferedMs: 0 });

  // The film's start has to end the file's playback, which settles `playing`. The three calls are
  // the opening of the file, its closing and one for the film.
  void title.play(film, ["/good/a"]);
  expect(await playing).toBe(true);
  await vi.waitFor(() => expect(title.calls).toHaveLength(3));
  expect(title.calls[1]).toBe("close");
  // By now the film plays, so 900,000 ms must not replace the 600,000 ms kept for the file.
  await title.report({ type: "progress", positionMs: 900_000, durationMs: 3_600_000, bufferedMs: 0 });
  expect(await loadPlaybackProgress(file)).toEqual({ position: 600_000, duration: 3_600_000 });
});
