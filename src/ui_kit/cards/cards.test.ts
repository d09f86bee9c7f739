import { afterEach, expect, test, vi } from "vitest";
import { findOrNull, put, removeAll, type ServiceName } from "../../services/registry.ts";
import { ItemBox } from "../../shared/messages/index.ts";
import { openItem } from "./open_item.ts";
import { PagedContent } from "./paged_content.ts";

afterEach(removeAll);

const item = (id: string, type: ItemBox["type"] = "movie") =>
  ItemBox.make({ id, title: id, type, updatedAt: 0, idProvPairsSlug: "{}" });

test("an episode offers its ways to play, a film and a series open their page", () => {
  const opened: unknown[] = [];
  const services = {
    mediaActionsService: { showPlayOptionsForItem: ({ id }: ItemBox) => opened.push(["play", id]) },
    adsManager: { navigateWithInterstitial: (request: unknown) => opened.push(request) },
    navigator: { toNamed: (...page: unknown[]) => opened.push(page) },
  };
  for (const [name, service] of Object.entries(services)) put(name as ServiceName, service as never);
  const film = item("7");
  openItem(item("1-1x2", "episode"));
  openItem(film);
  removeAll();
  expect(findOrNull("adsManager")).toBeNull();
  put("navigator", services.navigator as never);
  openItem(item("8", "tv"));
  expect(opened).toEqual([
    ["play", "1-1x2"],
    { route: "/details/7", screen: "details", arguments: film, kind: "toNamed" },
    ["/details/8", item("8", "tv")],
  ]);
});

test("a list grows page by page, tries a failed page again and ends when nothing new comes", async () => {
  const pages: Record<number, string[]> = { 2: ["a", "b"], 3: ["b", "c"], 4: ["c"] };
  const loadPage = vi.fn(async (page: number) => pages[page]!.map((id) => item(id)));
  const list = new PagedContent({ startPage: 2, loadPage });
  const ids = () => list.items.value.map(({ id }) => id).join("");
  await Promise.all([list.loadNext(), list.loadNext()]);
  loadPage.mockRejectedValueOnce(new Error("offline"));
  await list.loadNext();
  expect([ids(), list.state.value]).toEqual(["ab", "failed"]);
  await list.loadNext();
  await list.loadNext();
  await list.loadNext();
  expect([ids(), list.state.value]).toEqual(["abc", "finished"]);
  expect(loadPage.mock.calls.map(([page]) => page)).toEqual([2, 3, 3, 4]);

  const old = list.reload();
  const fresh = list.reload();
  await Promise.all([old, fresh]);
  expect([ids(), list.state.value]).toEqual(["ab", "idle"]);
  const late = list.loadNext();
  list.dispose();
  await late;
  expect([ids(), list.state.value]).toEqual(["ab", "finished"]);
});
