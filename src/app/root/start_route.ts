import type { KeptPage } from "../../navigation/history_mirror.ts";
import { matchRoute } from "../../navigation/route_table.ts";
import { find } from "../../services/registry.ts";
import { laterServices } from "../later_services/services_on_demand.ts";
import { openedTitle } from "./opened_titles.ts";
import { routes } from "./routes.ts";

const mainRoutes = ["/", "/mainlayout", "/mainlayouttv"];
/** The start page fetches its own pictures first. */
const fetchAheadMs = 1500;

function mainRoute(): string {
  return find("appStateController").isTv ? "/mainlayouttv" : "/mainlayout";
}

function fetchPage(name: string): void {
  void matchRoute(routes, name)
    ?.route.load()
    .catch(() => {});
}

/** While the splash page shows. */
export function fetchStartPage(): void {
  fetchPage(mainRoute());
}

/** Leads from the splash page to the engine's route, and on to where the user was before a reload or wants to go. */
export function openStartRoute(route: string): void {
  const navigator = find("navigator");
  const [lowest, ...others] = navigator.keptPages;
  const start = matchRoute(routes, route) && route !== "/" ? route : mainRoute();
  void navigator.offAllNamed(start, lowest?.name === start ? lowest.arguments : null);
  // Most taps lead to a title, and from there to the player; their pages shall be there before the first one.
  setTimeout(() => {
    ["/details/:id", "/playervideo"].forEach(fetchPage);
    void import("../main_layout/media_destination.tsx").catch(() => {});
    void resumeDownloads().catch(() => {});
  }, fetchAheadMs);
  if (mainRoutes.includes(start)) void reopen(lowest ? [lowest, ...others] : []);
}

/** What waited for its turn when the application ended. */
async function resumeDownloads(): Promise<void> {
  await laterServices();
  void find("mediaDownloads").restoreDownloads();
  void find("torrentDownloads").restoreTorrentTasks();
}

async function reopen(pages: readonly KeptPage[]): Promise<void> {
  for (const { name, arguments: args } of pages) {
    if (mainRoutes.includes(name)) continue;
    const match = matchRoute(routes, name);
    const found = args ?? (match ? await openedTitle(name) : null);
    // A page whose arguments are lost would have nothing to show.
    if (!match || match.route.standsAlone || found !== null) void find("navigator").toNamed(name, found);
  }
}
