import type { ComponentType } from "preact";
import { useEffect, useState } from "preact/hooks";
import { findOrNull, put, remove, type ServiceName, type Services } from "../services/registry.ts";
import { log } from "../shared/log.ts";
import { EmptyState, MovieIcon, PageAppBar, PageScaffold, pick } from "../ui_kit/index.ts";
import { type CurrentPage, usePage } from "./page_stack.tsx";
import type { PageView } from "./route_table.ts";

export interface BoundProps<C> {
  readonly controller: C;
}

interface RouteBinding<C> {
  /** The view as a page: each opened one has a controller of its own, which lives as long as the page. */
  around(View: ComponentType<BoundProps<C>>): PageView;
}

interface Disposable {
  dispose(): void;
}

/** `create` answers null when the page's arguments aren't the route's own. */
export function bindRoute<C extends Disposable>(create: (page: CurrentPage) => C | null): RouteBinding<C> {
  return boundBy(create, (controller) => controller.dispose());
}

/** For a page whose parts, and others, look for its controller in the registry. */
export function bindRouteAs<K extends ServiceName>(name: K, create: () => Services[K]): RouteBinding<Services[K]> {
  return boundBy(
    () => put(name, create()),
    (controller) => {
      // The page may have been opened anew before this one was gone.
      if (findOrNull(name) === controller) remove(name);
    },
  );
}

function boundBy<C>(create: (page: CurrentPage) => C | null, end: (controller: C) => void): RouteBinding<C> {
  return {
    around(View) {
      return function BoundRoute() {
        const page = usePage();
        const [controller] = useState(() => {
          const created = create(page);
          if (!created) log("A page was opened without what it is to show");
          return created;
        });
        useEffect(
          () => () => {
            if (controller) end(controller);
          },
          [controller],
        );
        return controller ? <View controller={controller} /> : <NothingPage />;
      };
    },
  };
}

function NothingPage() {
  return (
    <PageScaffold appBar={<PageAppBar />}>
      <EmptyState icon={MovieIcon} title={pick("Ningún título encontrado", "Not found")} />
    </PageScaffold>
  );
}
