import { type ReadonlySignal, signal, useComputed } from "@preact/signals";
import { createContext } from "preact";
import { useContext, useState } from "preact/hooks";
import { find } from "../services/registry.ts";
import { PagePlace } from "../ui_kit/index.ts";
import type { PageEntry } from "./navigator.ts";
import { matchRoute, type PageView, type Route } from "./route_table.ts";
import "./page_stack.css";

/** What a page knows of its own place. */
export interface CurrentPage {
  readonly key: string;
  /** Such as "/details/12"; empty for a page without a route. */
  readonly name: string;
  readonly arguments: unknown;
  /** Those in the route's path. */
  readonly parameters: Readonly<Record<string, string>>;
  /** False while another page lies over it. */
  readonly isFront: ReadonlySignal<boolean>;
  /** Closes exactly this page, with those above it. */
  close(result?: unknown): void;
}

const PageContext = createContext<CurrentPage | null>(null);

/** Null for a view that stands on no page. */
export function usePageOrNull(): CurrentPage | null {
  return useContext(PageContext);
}

export function usePage(): CurrentPage {
  const page = usePageOrNull();
  if (!page) throw new Error("There is no page around this view");
  return page;
}

interface PageStackProps {
  readonly routes: readonly Route[];
  /** For a name that no route has. */
  readonly unknownPage: PageView;
}

/** All open pages. Those below the one in front stay as they are, unseen, and are there at once on the way back. */
export function PageStack({ routes, unknownPage }: PageStackProps) {
  const pages = find("navigator").pages.value;
  return (
    <>
      {pages.map((entry) => (
        <PageLayer key={entry.key} entry={entry} routes={routes} unknownPage={unknownPage} />
      ))}
    </>
  );
}

function PageLayer({ entry, routes, unknownPage }: PageStackProps & { readonly entry: PageEntry }) {
  const navigator = find("navigator");
  const isFront = useComputed(() => navigator.pages.value.at(-1)?.key === entry.key);
  const [match] = useState(() => (entry.view ? null : matchRoute(routes, entry.name)));
  const [view] = useState(() => viewOf(entry, match?.route ?? null, unknownPage));

  const [page] = useState<CurrentPage>(() => ({
    key: entry.key,
    name: entry.name,
    arguments: entry.arguments,
    parameters: match?.parameters ?? {},
    isFront,
    close: (result) => navigator.close(entry.key, result),
  }));
  const View = view.value;
  return (
    <div
      class="page-layer"
      data-transition={match?.route.transition ?? "fade"}
      data-covered={!isFront.value || undefined}
      inert={!isFront.value}
    >
      <PageContext.Provider value={page}>
        <PagePlace id={entry.key} isInFront={isFront.value}>
          {View && <View />}
        </PagePlace>
      </PageContext.Provider>
    </div>
  );
}

function viewOf(entry: PageEntry, route: Route | null, unknownPage: PageView): ReadonlySignal<PageView | null> {
  const view = signal<PageView | null>(entry.view ?? (route ? null : unknownPage));
  void route?.load().then((loaded) => {
    view.value = loaded;
  });
  return view;
}
