/*
 * Draws the release dates of a title as a strip of cards, in the order in which the controller
 * holds them. Nothing is drawn while there are no dates, so loading, a failed request and an empty
 * list look the same.
 */
import type { Item } from "../../shared/messages/index.ts";
import { countryFlag, formatDate, pick } from "../../ui_kit/index.ts";
import { isoDate } from "../iso_date.ts";
import { CardStrip } from "./card_strip.tsx";
import { ReleaseDatesController } from "./release_dates_controller.ts";
import { useSectionController } from "./use_section_controller.ts";
import "./release_dates_section.css";

export function ReleaseDatesSection({ item }: { readonly item: Item }) {
  const { releaseDates, releaseKindLabels } = useSectionController(() => new ReleaseDatesController(item));
  const dates = releaseDates.value ?? [];
  if (dates.length === 0) return null;
  return (
    <CardStrip title={pick("Fechas de lanzamiento", "Release dates")} viewKey="release-dates">
      {dates.map(({ country, note, releaseDate, type }, index) => {
        // An entry for which this yields no day keeps its card with kind, flag and note; only the
        // line with the date is left out.
        const day = isoDate(releaseDate);
        // Type 3 reads "Theatrical". A missing type is looked up as 0, which the labels don't
        // contain, so the card then names no kind.
        return (
          // biome-ignore lint/a11y/noNoninteractiveTabindex: the focus is how keys scroll the strip
          <div key={index} class="release-date" tabIndex={0}>
            <span class="release-date__kind">
              {releaseKindLabels.get(type ?? 0)}
              {country && countryFlag(country, 12)}
            </span>
            {day && <span>{formatDate(day, "dd MMMM yyyy")}</span>}
            <em class="release-date__note">{note}</em>
          </div>
        );
      })}
    </CardStrip>
  );
}
