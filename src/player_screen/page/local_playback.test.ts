/*
 * Follows one film from its page into the mini window, on to a receiver and back, through
 * `localPlayback`. Reports of the scripted player set its position, and the last calls made to it
 * show whether it was paused or played on. The end checks that closing the mini window leaves
 * progress alone that was saved while the film was held.
 */
import { expect, test, vi } from "vitest";
import { find } from "../../services/registry.ts";
import { ItemBox } from "../../shared/messages/index.ts";
import { createScriptedTitle } from "../testing/scripted_title.ts";
import { localPlayback } from "./local_playback.ts";
import { miniPlayerSession } from "./open_player_page.ts";

test("a film that goes on at a television waits here at its place, and doesn't take back the newer one", async () => {
  const title = await createScriptedTitle();
  const film = ItemBox.make({ id: "7", title: "Film", type: "movie", updatedAt: 0, idProvPairsSlug: "{}" });
  const reach = (seconds: number) =>
    title.report({ type: "progress", positionMs: seconds * 1000, durationMs: 3_600_000, bufferedMs: 0 });
  // Nothing plays yet, so there is nothing to hand over.
  expect(await localPlayback.handOver()).toBeNull();
  void title.play(film, ["/good/1"]);
  await vi.waitFor(() => expect(title.launches).toHaveLength(1));
  await title.report({ type: "initialized", durationMs: 3_600_000, width: 16, height: 9 });
  await reach(600);
  await title.report({ type: "command", name: "minimize" });
  await vi.waitFor(() => expect(miniPlayerSession().showing.value).toBe(true));

  const place = await localPlayback.handOver();
  expect(place).toMatchObject({ progressId: "7", position: 600_000, duration: 3_600_000 });
  expect(title.calls.at(-1)).toBe("pause");
  // The position is still the 600,000 ms noted at the handover. The difference of 0 is below the
  // limit of 2000, so the film counts as untouched.
  await reach(600);
  expect([localPlayback.canContinue("7"), localPlayback.canContinue("8")]).toEqual([true, false]);
  await localPlayback.continueAt(2_400_000);
  expect(title.calls.at(-1)).toBe("playFrom");

  const box = find("persistentBox");
  await localPlayback.handOver();
  // Stands for progress made at the television: 2400 of 3600 seconds, a share of two thirds.
  await box.saveProgress("7", 2400, 2400 / 3600);
  await miniPlayerSession().closeMiniPlayer();
  expect((await box.readProgress("7"))?.seconds).toBe(2400);
  await title.close();
});
