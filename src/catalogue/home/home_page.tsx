/*
 * Shows the sections of the current site, with a notice above them while the store is being
 * filled. One HomeController feeds the notice, the sections and the genres button; it lives as
 * long as the page is mounted.
 */
import { useEffect, useState } from "preact/hooks";
import { PillButton, pick } from "../../ui_kit/index.ts";
import { openGenrePicker } from "../sections/genre_arguments.ts";
import { SectionsView } from "../sections/sections_view.tsx";
import { HomeController } from "./home_controller.ts";
import { PreparationNotice } from "./preparation_notice.tsx";
import "./home_page.css";

interface HomePageProps {
  /** A site that is about to take the place of the current one. */
  readonly nextSiteId: string | null;
}

/** The catalogue of the current site. */
export function HomePage({ nextSiteId }: HomePageProps) {
  const [controller] = useState(() => new HomeController());
  useEffect(() => () => controller.dispose(), [controller]);
  const preparation = controller.preparation.value;
  // The genres button is left out while another site is about to take over, since its genres
  // belong to the current one.
  return (
    <div class="home-page">
      {preparation && <PreparationNotice {...preparation} />}
      <SectionsView
        controller={controller.sections}
        skeleton="home"
        header={nextSiteId === null && <GenresButton controller={controller} />}
        nextSiteId={nextSiteId}
      />
    </div>
  );
}

function GenresButton({ controller }: { readonly controller: HomeController }) {
  const state = controller.sections.state.value;
  // Missing, null and empty genre lists all end here, as does a page that is loading or has
  // failed.
  if (state.kind !== "shown" || !state.page.genres?.length) return null;
  const { genres, mediaType } = state.page;
  return (
    <div class="home-page__genres">
      <PillButton
        small
        viewKey="genres"
        label={pick("Géneros", "Genres")}
        onTap={() => openGenrePicker(genres, mediaType ?? "movie")}
      />
    </div>
  );
}
