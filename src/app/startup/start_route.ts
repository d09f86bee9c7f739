import { type KeptPage, matchRoute } from "../../navigation/index.ts";
import { find } from "../../services/registry.ts";
import { routes } from "../root/routes.ts";

const mainRoutes = ["/", "/mainlayout", "/mainlayouttv"];
/** The start page fetches its own pictures first. */
const fetchAheadMs = 1500;

/** Leads from the splash page to the engine's route, and on to where the user was before a reload. */
export function openStartRoute(route: string): void {
  const navigator = find("navigator");
  const kept = navigator.keptPages;
  const standard = find("appStateController").isTv ? "/mainlayouttv" : "/mainlayout";
  const start = matchRoute(routes, route) && route !== "/" ? route : standard;
  void navigator.offAllNamed(start);
  // Most taps lead to a title; its page shall be there before the first one.
  setTimeout(
    () =>
      void matchRoute(routes, "/details/:id")
        ?.route.load()
        .catch(() => {}),
    fetchAheadMs,
  );
  if (!mainRoutes.includes(start)) return;
  for (const page of kept.filter(canReturn)) void navigator.toNamed(page.name, page.arguments);
}

/** A page whose arguments are lost would have nothing to show. */
function canReturn({ name, arguments: args }: KeptPage): boolean {
  return args !== null && !mainRoutes.includes(name) && matchRoute(routes, name) !== null;
}
