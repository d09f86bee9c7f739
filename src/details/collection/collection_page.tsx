/*
 * Draws the collection from its controller's signals: a progress ring while loading, then the
 * grid, or a notice when no titles came. Loading is checked first, because the list is empty then
 * too and would pass for a collection without titles.
 */
import type { BoundProps } from "../../navigation/route_binding.tsx";
import {
  CollectionIcon,
  EmptyState,
  MediaGrid,
  PageAppBar,
  PageScaffold,
  ProgressRing,
  pick,
} from "../../ui_kit/index.ts";
import type { CollectionController } from "./collection_controller.ts";
import "./collection_page.css";

export function CollectionPage({ controller }: BoundProps<CollectionController>) {
  const { item, items, loading } = controller;
  return (
    <PageScaffold appBar={<PageAppBar title={item.belongsToCollection?.name} />}>
      {loading.value ? (
        <div class="collection-page__waiting">
          <ProgressRing />
        </div>
      ) : items.value.length > 0 ? (
        <MediaGrid items={items} />
      ) : (
        <EmptyState icon={CollectionIcon} title={pick("Ningún título encontrado", "Not found")} />
      )}
    </PageScaffold>
  );
}
