/*
 * Creates a controller for the item and feeds its results to a grid. The page keys this section by
 * type and id, so another title starts with a new controller.
 */
import type { Item } from "../../shared/messages/index.ts";
import { MediaGrid } from "../../ui_kit/index.ts";
import { RecommendationsController } from "../sections/recommendations_controller.ts";
import { useSectionController } from "../sections/use_section_controller.ts";

export function RecommendationsSection({ item }: { readonly item: Item }) {
  const { items, loading } = useSectionController(() => new RecommendationsController(item));
  return (
    <section class="recommendations-section">
      <MediaGrid form="sliver" items={items} isLoading={loading.value} viewKey="recommendations" />
    </section>
  );
}
