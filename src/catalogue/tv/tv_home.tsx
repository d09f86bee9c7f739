/*
 * Lays out the home screen of a TV: the large preview, a bar with sites and genres, and the rows
 * of titles. Its parts look up the same `tvHomeController`, which therefore has to be registered
 * before they are drawn. The rows report the key of whatever gets the focus, and the controller
 * decides from it what the preview shows.
 */
import { find } from "../../services/registry.ts";
import { AppsIcon, FocusTile, pick } from "../../ui_kit/index.ts";
import { PreparationNotice } from "../home/preparation_notice.tsx";
import { openGenrePicker } from "../sections/genre_arguments.ts";
import { SectionsView } from "../sections/sections_view.tsx";
import { TitlePreview } from "./title_preview.tsx";
import "./tv_home.css";

/** The catalogue on a TV: rows of posters, and above them the title with the focus. */
export function TvHome() {
  const controller = find("tvHomeController");
  const preparation = controller.preparation.value;
  // `previewed` is handed on as a signal and not read here, so a new title redraws the preview
  // without the rows. Focus events don't bubble, which is why the rows listen in the capture
  // phase.
  return (
    <div class="tv-home">
      <TitlePreview item={controller.previewed} />
      <Providers />
      <div
        class="tv-home__rows"
        data-autofocus
        onFocusCapture={({ target }) => controller.controlFocused((target as HTMLElement).dataset.key ?? "")}
      >
        <SectionsView controller={controller.sections} skeleton="home" isCompact />
      </div>
      {preparation && <PreparationNotice {...preparation} />}
    </div>
  );
}

function Providers() {
  const controller = find("tvHomeController");
  // Undefined as long as no site is chosen; then no tile is marked as selected.
  const currentId = find("appStateController").currentSite.value?.id;
  return (
    <div class="tv-home__bar" data-focus-group="selected">
      <div class="tv-home__providers" role="radiogroup" aria-label={pick("Sitios", "Sites")}>
        {controller.providers.value.map((site) => (
          <FocusTile
            key={site.id}
            class="tv-home__provider"
            width="auto"
            height={36}
            role="radio"
            selected={site.id === currentId}
            viewKey={`provider-${site.id}`}
            onTap={() => controller.chooseProvider(site)}
          >
            {site.alias || site.name}
          </FocusTile>
        ))}
      </div>
      <GenresTile />
    </div>
  );
}

function GenresTile() {
  const state = find("tvHomeController").sections.state.value;
  // Genres belong to the page that is shown, so the tile is absent in any other state and when the
  // page lists none.
  if (state.kind !== "shown" || !state.page.genres?.length) return null;
  // For a page without a media type, the picker opens with "movie".
  const { genres, mediaType } = state.page;
  return (
    <FocusTile
      class="tv-home__provider"
      width="auto"
      height={36}
      viewKey="genres"
      onTap={() => openGenrePicker(genres, mediaType ?? "movie")}
    >
      <AppsIcon size={18} aria-hidden="true" />
      {pick("Géneros", "Genres")}
    </FocusTile>
  );
}
