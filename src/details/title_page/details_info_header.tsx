/*
 * Builds the part of a title's page below its head: actions, overview, genres and rows of facts.
 * Everything is read from the page's controller, whose signals redraw it as the provider and TMDB
 * answer; until the provider has, skeletons hold the place of a missing overview and missing
 * facts. Taps go back to the controller, open a bottom sheet or lead to a genre.
 */
import { ItemOptionsSheet } from "../../catalogue/item_options/item_options_sheet.tsx";
import { genreRouteArgs, openGenre } from "../../catalogue/sections/genre_arguments.ts";
import { itemGenres } from "../../shared/items/index.ts";
import type { ItemBox } from "../../shared/messages/index.ts";
import {
  BookmarkIcon,
  MediaInfoRow,
  MoreIcon,
  PillButton,
  pick,
  ReadMoreText,
  RoundedCard,
  showBottomSheet,
} from "../../ui_kit/index.ts";
import { GenreChip, GenreChipsWrap } from "../sections/genre_chips.tsx";
import { ReviewRatingsRow, ratingText, ScoreLines } from "../sections/review_ratings_row.tsx";
import type { TitleDetailsProps } from "../title/title_details_binding.ts";
import type { TitleDetailsController } from "../title/title_details_controller.ts";
import { InfoRow, InfoRowSkeleton } from "./info_tab/info_row.tsx";
import { noOverviewText, originFacts } from "./info_tab/info_texts.ts";
import "./details_info_header.css";

/** Score, favourite, overview, genres and what the sites tell of a title. */
export function DetailsInfoHeader({ details }: TitleDetailsProps) {
  const item = details.currentItem.value;
  return (
    <div class="details-info">
      <div class="details-info__about">
        {item.type === "movie" && <MediaInfoRow item={item} />}
        <ActionRow details={details} />
        <Overview details={details} />
        <Genres item={item} />
      </div>
      <SiteFacts item={item} isComplete={details.sourcesReady.value} />
    </div>
  );
}

function ActionRow({ details }: TitleDetailsProps) {
  // Before TMDB answers, these come from the opener's version of the title. An id of -1 means that
  // TMDB doesn't know it, and the score card is left out.
  const { id, voteAverage, voteCount } = details.tmdbDetails.value;
  const isFavorite = details.isFavorite.value;
  return (
    <div class="details-info__actions">
      {id !== -1 && (
        <RoundedCard
          radius={12}
          label={`${pick("Valoraciones", "Ratings")}. ${ratingText("TMDB", voteAverage, voteCount)}`}
          onTap={() => showRatings(details)}
        >
          <span class="details-info__score">
            <img src="/assets/images/tmdb.png" width={32} height={32} alt="TMDB" />
            <ScoreLines score={voteAverage} votes={voteCount} />
          </span>
        </RoundedCard>
      )}
      <span class="details-info__buttons">
        <PillButton viewKey="details_fav_button" pressed={isFavorite} onTap={() => void details.toggleFavorite()}>
          <BookmarkIcon size={20} fill={isFavorite ? "currentColor" : "none"} aria-hidden="true" />
          <span class="pill-button__label">
            {isFavorite
              ? pick("Eliminar de favoritos", "Remove from favorites")
              : pick("Añadir a favoritos", "Add to favorites")}
          </span>
        </PillButton>
        <PillButton icon={MoreIcon} name={pick("Más opciones", "More options")} onTap={() => showOptions(details)} />
      </span>
    </div>
  );
}

function showRatings(details: TitleDetailsController): void {
  // Read once at the tap: an open sheet keeps these ratings even if newer details arrive.
  const item = details.tmdbDetails.value;
  showBottomSheet({
    label: pick("Valoraciones", "Ratings"),
    content: () => (
      <div class="details-info__ratings">
        <ReviewRatingsRow item={item} />
      </div>
    ),
  });
}

function showOptions(details: TitleDetailsController): void {
  // The title is fixed for as long as the sheet is open, whereas the favourite state is handed on
  // as a signal and can change in it.
  const item = details.currentItem.value;
  showBottomSheet({
    label: item.title,
    content: (sheet) => (
      <ItemOptionsSheet
        item={item}
        details={details.tmdbDetails.value}
        onDownload={() => {
          // Closed first, because the download may wait up to twelve seconds for the provider
          // before its own options appear.
          sheet.close();
          void details.downloadFromDetails();
        }}
        favorite={{ isOn: details.isFavorite, toggle: () => void details.toggleFavorite() }}
        close={() => sheet.close()}
      />
    ),
  });
}

function Overview({ details }: TitleDetailsProps) {
  // The provider's text comes first. `||` lets an empty overview give way to TMDB's as well, not
  // just null.
  const text = details.currentItem.value.overview || details.tmdbDetails.value.overview;
  if (text) return <ReadMoreText text={text} />;
  // That there is no overview is said only once the provider has answered or run out of time;
  // until then a text may still come and the skeleton shows.
  if (details.sourcesReady.value) return <p class="details-info__no-overview">{noOverviewText()}</p>;
  // As high as the closed text that is about to come.
  return (
    <div class="details-info__overview-skeleton" aria-hidden="true">
      {[100, 96, 99, 62].map((width) => (
        <span key={width} class="skeleton skeleton--text" style={{ width: `${width}%` }} />
      ))}
    </div>
  );
}

function Genres({ item }: { readonly item: ItemBox }) {
  const genres = itemGenres(item);
  // Names are the fallback when the title has no genre entries. "Drama, Crime,,Drama" becomes
  // "Drama", "Crime" and "", and the empty one is dropped below. The set also keeps the names
  // unique, as they serve as keys. A null field splits into a single "" and so ends up as no
  // names.
  const names = new Set((item.genres ?? "").split(",").map((name) => name.trim()));
  names.delete("");
  if (genres.length === 0 && names.size === 0) return null;
  return (
    <div class="details-info__genres">
      {genres.length > 0 ? (
        <GenreChipsWrap genres={genres} onGenre={(genre) => openGenre(genreRouteArgs(genre, item))} />
      ) : (
        [...names].map((name) => <GenreChip key={name} label={name} onTap={() => openGenreByName(name, item)} />)
      )}
    </div>
  );
}

function openGenreByName(name: string, { type, idSite }: ItemBox): void {
  // An episode is looked up among series; other types pass unchanged.
  const mediaType = type === "episode" ? "tv" : type;
  // Only the name is known here, so the list of genres holds just the chosen one.
  openGenre({ genreSelected: name, mediaType, sourceSiteId: idSite, genres: [name] });
}

/** How many facts sites usually add. */
const expectedRows = ["first", "second"];

function SiteFacts({ item, isComplete }: { readonly item: ItemBox; readonly isComplete: boolean }) {
  // Facts about the title's origin come first, then those of the site, if there are any. Labels
  // are also the keys of the rows, so they need to differ. Placeholder rows follow only while
  // `dataInfoExtra` is missing and the provider is pending; an empty list counts as present and
  // shows none.
  const rows = [...originFacts(item), ...(item.dataInfoExtra ?? [])];
  return (
    <dl class="info-rows details-info__facts">
      {rows.map(([label, value]) => (
        <InfoRow key={label} label={label} value={value} />
      ))}
      {!isComplete && !item.dataInfoExtra && expectedRows.map((key) => <InfoRowSkeleton key={key} />)}
    </dl>
  );
}
