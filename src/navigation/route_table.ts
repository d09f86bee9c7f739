import type { ComponentType } from "preact";
import { percentDecoded } from "../shared/web_address.ts";

export type Transition = "fade" | "slide";

/** A page as the navigator shows it. */
export type PageView = ComponentType<Record<string, never>>;

export interface Route {
  /** Segments that begin with ":" are parameters. */
  readonly pattern: string;
  readonly transition: Transition;
  /** It needs no arguments: its address is enough to open it. */
  readonly standsAlone?: boolean;
  /** Asked for each time the route is opened; the part of the program that holds the page may have to be fetched. */
  readonly load: () => Promise<PageView>;
}

export interface RouteMatch {
  readonly route: Route;
  readonly parameters: Readonly<Record<string, string>>;
}

/** The first route whose pattern the path fits, its query left aside. A parameter at the end takes what is left. */
export function matchRoute(routes: readonly Route[], name: string): RouteMatch | null {
  const segments = name.split("?")[0]!.split("/");
  for (const route of routes) {
    const wanted = route.pattern.split("/");
    const given = wanted.at(-1)!.startsWith(":") ? joinedFrom(wanted.length - 1, segments) : segments;
    if (wanted.length !== given.length) continue;
    if (!wanted.every((part, index) => part.startsWith(":") || part === given[index])) continue;
    const parameters = wanted.flatMap((part, index) =>
      part.startsWith(":") ? [[part.slice(1), percentDecoded(given[index]!)]] : [],
    );
    return { route, parameters: Object.fromEntries(parameters) };
  }
  return null;
}

function joinedFrom(start: number, segments: readonly string[]): readonly string[] {
  return start < segments.length ? [...segments.slice(0, start), segments.slice(start).join("/")] : segments;
}
