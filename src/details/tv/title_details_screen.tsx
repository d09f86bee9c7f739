/*
 * Shows one scrolling page without tabs: backdrop, overview, credits, and below them one list
 * chosen by the kind of title. Without seasons that list is the recommendations. With seasons it
 * is the episodes, or a progress ring until the sources are ready. All parts read the same details
 * controller, so they follow its signals by themselves.
 */
import { useRef } from "preact/hooks";
import type { BoundProps } from "../../navigation/route_binding.tsx";
import { find } from "../../services/registry.ts";
import { AppImage, BackIcon, ProgressRing, pick, useKeptScroll } from "../../ui_kit/index.ts";
import type { TitleDetailsProps } from "../title/title_details_binding.ts";
import type { TitleDetailsController } from "../title/title_details_controller.ts";
import { backdropOf, posterOf } from "../title_page/title_pictures.ts";
import { TitleCredits, TitleOverview } from "./title_overview.tsx";
import { TvActionButton } from "./tv_action_button.tsx";
import { TvRecommendations } from "./tv_recommendations.tsx";
import { TvSeasons } from "./tv_seasons.tsx";
import "./title_details_screen.css";

/** A title on a TV, used from the sofa with a remote control. */
export function TitleDetailsScreen({ controller: details }: BoundProps<TitleDetailsController>) {
  const scroller = useRef<HTMLElement>(null);
  // Ties the scroll position of the main element to the name "title"; the ref must therefore stay
  // on the element that scrolls.
  useKeptScroll(scroller, "title");
  const hasSeasons = details.hasSeasons.value;
  return (
    <main ref={scroller} class="title-details-screen">
      <div class="title-details-screen__hero" data-scroll-whole>
        <Backdrop details={details} />
        <header class="title-details-screen__bar">
          <TvActionButton
            icon={BackIcon}
            label={pick("Atrás", "Back")}
            viewKey="back"
            onTap={() => void find("navigator").requestBack()}
          />
          <h2>{pick("Detalles", "Details")}</h2>
        </header>
        <TitleOverview details={details} />
      </div>
      <TitleCredits details={details} />
      {!hasSeasons && <TvRecommendations details={details} />}
      {hasSeasons && (details.sourcesReady.value ? <TvSeasons details={details} /> : <AwaitedSeasons />)}
    </main>
  );
}

/** Has the focus wait for the episodes. */
function AwaitedSeasons() {
  // The mark for the focus sits on the placeholder, as there is nothing to select in it yet.
  return (
    <div class="title-details-screen__awaited" data-autofocus>
      <ProgressRing />
    </div>
  );
}

/** A picture while the title itself shows; behind the lists below, only a hint of it is left. */
function Backdrop({ details }: TitleDetailsProps) {
  const [item, tmdb] = [details.currentItem.value, details.tmdbDetails.value];
  const wide = backdropOf(tmdb, item);
  // Without a wide picture the poster fills the backdrop, and data-soft marks this for the styles.
  // The address is the image's key, so a change of picture mounts a new image. If there is
  // neither, nothing is drawn.
  const picture = wide.src ? wide : posterOf(tmdb, details.routeItem, item);
  return (
    <div class="title-details-screen__backdrop" data-soft={!wide.src || undefined}>
      {picture.src && <AppImage key={picture.src} {...picture} errorView={<span />} />}
    </div>
  );
}
