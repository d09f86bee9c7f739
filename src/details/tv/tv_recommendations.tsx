/*
 * Shows a row of titles recommended for the one on the page. The outer component reads the TMDB
 * details and keys the inner one by type and id, so a change of either mounts a new row whose
 * controller is built for the new item.
 */
import type { Item } from "../../shared/messages/index.ts";
import { MediaGrid, ProgressRing, pick } from "../../ui_kit/index.ts";
import { RecommendationsController } from "../sections/recommendations_controller.ts";
import { useSectionController } from "../sections/use_section_controller.ts";
import type { TitleDetailsProps } from "../title/title_details_binding.ts";

export function TvRecommendations({ details }: TitleDetailsProps) {
  const item = details.tmdbDetails.value;
  // They are asked for by the TMDB id, which may come later.
  return <RecommendationsRow key={`${item.type}-${item.id}`} item={item} />;
}

function RecommendationsRow({ item }: { readonly item: Item }) {
  const { items, loading } = useSectionController(() => new RecommendationsController(item));
  if (loading.value) return <ProgressRing />;
  // Checked after loading, so an empty list means no section at all, heading included.
  if (items.value.length === 0) return null;
  const heading = pick("Recomendadas", "Recommended");
  return (
    <section class="title-details-screen__section" data-scroll-whole>
      <h2 class="title-details-screen__heading">{heading}</h2>
      <MediaGrid form="row" items={items} viewKey="recommendations" label={heading} />
    </section>
  );
}
