/*
 * Takes a PagedContent through its states with a fake loader whose pages overlap, so that
 * duplicates, a failure, competing reloads and a disposal during a load show in the ids and the
 * state.
 */
import { expect, test, vi } from "vitest";
import { ItemBox } from "../../shared/messages/index.ts";
import { PagedContent } from "./paged_content.ts";

const item = (id: string, type: ItemBox["type"] = "movie") =>
  ItemBox.make({ id, title: id, type, updatedAt: 0, idProvPairsSlug: "{}" });

test("a list grows page by page, tries a failed page again and ends when nothing new comes", async () => {
  const pages: Record<number, string[]> = { 2: ["a", "b"], 3: ["b", "c"], 4: ["c"] };
  const loadPage = vi.fn(async (page: number) => pages[page]!.map((id) => item(id)));
  const list = new PagedContent({ startPage: 2, loadPage });
  const ids = () => list.items.value.map(({ id }) => id).join("");
  // The second call finds the first one loading and returns, so page 2 is asked for once.
  await Promise.all([list.loadNext(), list.loadNext()]);
  loadPage.mockRejectedValueOnce(new Error("offline"));
  await list.loadNext();
  expect([ids(), list.state.value]).toEqual(["ab", "failed"]);
  await list.loadNext();
  await list.loadNext();
  // Page 4 holds only the known c, which ends the list.
  await list.loadNext();
  expect([ids(), list.state.value]).toEqual(["abc", "finished"]);
  expect(loadPage.mock.calls.map(([page]) => page)).toEqual([2, 3, 3, 4]);

  const old = list.reload();
  // Aborts the first reload, whose answer is then dropped.
  const fresh = list.reload();
  await Promise.all([old, fresh]);
  expect([ids(), list.state.value]).toEqual(["ab", "idle"]);
  const late = list.loadNext();
  list.dispose();
  await late;
  expect([ids(), list.state.value]).toEqual(["ab", "finished"]);
});
