/*
 * Plays a film in a scripted title, asks twice at once for a translation of its subtitle, and
 * checks that a single translated subtitle reaches the player. The film is then closed and played
 * again, and its launch has to carry the translation from the start. A fake fetch stands in for
 * the translation service, so the expected text can be worked out by hand.
 */
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { put } from "../../services/registry.ts";
import { ItemBox } from "../../shared/messages/index.ts";
import { createScriptedTitle } from "../testing/scripted_title.ts";

const film = ItemBox.make({ id: "1", title: "Órbita", type: "movie", updatedAt: 0, idProvPairsSlug: "{}" });
const content = "1\n00:00:01,000 --> 00:00:02,000\nhola\n\n";

let title: Awaited<ReturnType<typeof createScriptedTitle>>;
beforeEach(async () => {
  title = await createScriptedTitle();
  put("translationService", "https://translation.test");
  put("nativeTranslationFetch", async (url) => {
    // The source text is read from the `q` parameter and answered first in the innermost array, in
    // capitals: "hola" comes back as "HOLA".
    const text = new URL(url).searchParams.get("q")!;
    return JSON.stringify([[[text.toUpperCase(), text]]]);
  });
});
afterEach(() => title.close());

test("a subtitle is translated for the player, and offered with the film ever after", async () => {
  const closed = title.play(film, ["/good/a"]);
  await vi.waitFor(() => expect(title.launches).toHaveLength(1));
  await title.report({ type: "initialized", durationMs: 1000, width: 16, height: 9 });
  const ask = () => title.report({ type: "command", name: "translate", content, language: "en", label: "Español" });
  // The second request comes while the first is still at work, so it should be turned away and not
  // add a second subtitle.
  await Promise.all([ask(), ask()]);
  await vi.waitFor(() => expect(title.addedSubtitles).toHaveLength(1));
  expect(title.addedSubtitles[0]).toEqual({
    label: "Español (translated)",
    language: "en",
    content: content.replace("hola", "HOLA"),
  });
  // The first page has to be gone before the film is played again, so that the subtitle comes with
  // the new launch and not from the running player.
  await title.controller!.requestClose();
  await closed;
  void title.play(film, ["/good/a"]);
  await vi.waitFor(() => expect(title.launches).toHaveLength(2));
  expect(title.launches[1]!.subtitles).toMatchObject([{ label: "Español (translated)", language: "en" }]);
});
