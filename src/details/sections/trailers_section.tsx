/*
 * Shows a title's trailers as a strip of cards and hands taps to the controller made for this
 * section. The strip follows the controller's signals: it appears when results arrive, and the
 * card whose key is being opened shows a ring instead of the play sign. A card without a key can't
 * be tapped.
 */
import type { Item } from "../../shared/messages/index.ts";
import { AppImage, PlayIcon, ProgressRing, pick, RoundedCard } from "../../ui_kit/index.ts";
import { CardStrip } from "./card_strip.tsx";
import { trailerPictureUrl } from "./outside_addresses.ts";
import { TrailersController } from "./trailers_controller.ts";
import { useSectionController } from "./use_section_controller.ts";
import "./trailers_section.css";

export function TrailersSection({ item }: { readonly item: Item }) {
  // The factory runs on the first render only, so a later `item` doesn't replace the controller.
  const trailers = useSectionController(() => new TrailersController(item));
  const results = trailers.trailer.value?.results ?? [];
  // Still loading, failed and no trailers look the same here: no section.
  if (results.length === 0) return null;
  return (
    <CardStrip title={pick("Tráilers", "Trailers")} viewKey="trailers">
      {results.map(({ key, name }, index) => (
        <RoundedCard
          key={index}
          radius={12}
          style={{ width: "232px" }}
          onTap={key ? () => void trailers.openTrailer(key, name) : undefined}
        >
          <AppImage class="trailer-card__picture" src={key && trailerPictureUrl(key)}>
            <span class="trailer-card__sign">
              {key && trailers.opening.value === key ? <ProgressRing size={24} /> : <PlayIcon size={20} />}
            </span>
          </AppImage>
          <span class="trailer-card__name">{name}</span>
        </RoundedCard>
      ))}
    </CardStrip>
  );
}
