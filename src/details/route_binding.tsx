import type { ComponentType } from "preact";
import { useEffect, useState } from "preact/hooks";
import { usePage } from "../app/root/page_stack.tsx";
import type { PageView } from "../navigation/index.ts";
import { EmptyState, MovieIcon, PageAppBar, PageScaffold, pick } from "../ui_kit/index.ts";

interface RouteBinding<C> {
  /** The view as a page: each opened one has a controller of its own, which lives as long as the page. */
  around(View: ComponentType<{ readonly controller: C }>): PageView;
}

/** `create` takes the route's arguments and answers null when they aren't the route's own. */
export function bindRoute<C extends { dispose(): void }>(create: (args: unknown) => C | null): RouteBinding<C> {
  return {
    around(View) {
      return function BoundRoute() {
        const page = usePage();
        const [controller] = useState(() => create(page.arguments));
        useEffect(() => () => controller?.dispose(), [controller]);
        return controller ? <View controller={controller} /> : <NothingPage />;
      };
    },
  };
}

function NothingPage() {
  return (
    <PageScaffold appBar={<PageAppBar />}>
      <EmptyState icon={MovieIcon} title={pick("No encontrado", "Not found")} />
    </PageScaffold>
  );
}
