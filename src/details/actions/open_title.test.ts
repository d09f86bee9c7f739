import { afterEach, expect, test } from "vitest";
import { findOrNull, put, removeAll, type ServiceName } from "../../services/registry.ts";
import { ItemBox } from "../../shared/messages/index.ts";
import { openTitle } from "./open_title.ts";

// The registry is shared, so what a test puts there must be removed again.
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
  openTitle(item("1-1x2", "episode"));
  openTitle(film);
  // Emptying the registry takes the ads manager away; with only the navigator put back, the series
  // must open through it directly.
  removeAll();
  expect(findOrNull("adsManager")).toBeNull();
  put("navigator", services.navigator as never);
  openTitle(item("8", "tv"));
  // An episode goes to its play options, the film through the ads manager, the series straight to
  // the navigator.
  expect(opened).toEqual([
    ["play", "1-1x2"],
    { route: "/details/7", screen: "details", arguments: film, kind: "toNamed" },
    ["/details/8", item("8", "tv")],
  ]);
});
