import type { ComponentType } from "preact";
import { useEffect, useState } from "preact/hooks";
import { type CurrentPage, usePage } from "../app/root/page_stack.tsx";
import type { PageView } from "../navigation/index.ts";
import { log } from "../shared/log.ts";
import { EmptyState, MovieIcon, PageAppBar, PageScaffold, pick } from "../ui_kit/index.ts";

export interface BoundProps<C> {
  readonly controller: C;
}

interface RouteBinding<C> {
  /** The view as a page: each opened one has a controller of its own, which lives as long as the page. */
  around(View: ComponentType<BoundProps<C>>): PageView;
}

/** `create` answers null when the page's arguments aren't the route's own. */
export function bindRoute<C extends { dispose(): void }>(create: (page: CurrentPage) => C | null): RouteBinding<C> {
  return {
    around(View) {
      return function BoundRoute() {
        const page = usePage();
        const [controller] = useState(() => {
          const created = create(page);
          if (!created) log("A page was opened without what it is to show");
          return created;
        });
        useEffect(() => () => controller?.dispose(), [controller]);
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
