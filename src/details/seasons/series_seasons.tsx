import { useEffect, useRef } from "preact/hooks";
import { find } from "../../services/registry.ts";
import { useSectionController } from "../sections/use_section_controller.ts";
import type { TitleDetailsProps } from "../title/title_details_binding.ts";
import { EpisodesPanel } from "./episodes_panel.tsx";
import { SeasonsEpisodesController } from "./seasons_episodes_controller.ts";
import { SeasonsHeader } from "./seasons_header.tsx";
import "./series_seasons.css";

/** The episodes of a series below their seasons, which stay visible. For a page whose provider has answered. */
export function SeriesSeasons({ details }: TitleDetailsProps) {
  const seasons = useSectionController(() => {
    const ascending = find("appStateController").episodeOrderAscending;
    return new SeasonsEpisodesController({ page: details.page.value, ascending, isFront: details.isFront });
  });
  const section = useRef<HTMLElement>(null);
  const [label, query, isAscending] = [seasons.selectedLabel.value, seasons.query.value, seasons.ascending.value];
  useEffect(() => {
    // Another list begins with its first episode. What lies above the seasons stays out of view.
    const start = details.scroll.innerOffsetOf(section.current!);
    if (details.scroll.innerOffset > start + 0.5) details.scroll.animateInnerTo(start, 250);
  }, [details, label, query, isAscending]);
  return (
    <section ref={section} class="series-seasons">
      <SeasonsHeader seasons={seasons} />
      <EpisodesPanel seasons={seasons} />
    </section>
  );
}
