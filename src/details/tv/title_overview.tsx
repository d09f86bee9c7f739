/*
 * Builds the upper part of the TV page: poster, title line, facts, summary, buttons and genres,
 * and apart from these the credits line. The parts take their data from the signals of the details
 * controller, and taps go back to it, except for genres, which open a catalogue page. Nested focus
 * groups divide the buttons and genre chips for the remote control. Texts shared with the other
 * title page come from its own helpers, so both word them alike.
 */
import { genreRouteArgs, genreSelectionKey, openGenre } from "../../catalogue/sections/genre_arguments.ts";
import { find } from "../../services/registry.ts";
import { itemGenres } from "../../shared/items/index.ts";
import type { ItemBox } from "../../shared/messages/index.ts";
import { AppImage, CollectionIcon, FocusTile, HeartIcon, PlayIcon, pick, StarIcon } from "../../ui_kit/index.ts";
import type { TitleDetailsProps } from "../title/title_details_binding.ts";
import { DetailsMetaLine } from "../title_page/details_meta_line.tsx";
import { noOverviewText, originFacts, releaseYear, viewCollectionText } from "../title_page/info_tab/info_texts.ts";
import { MissingPoster } from "../title_page/missing_poster.tsx";
import { posterOf } from "../title_page/title_pictures.ts";
import { TvActionButton } from "./tv_action_button.tsx";
import { TvGenreChip } from "./tv_genre_chip.tsx";
import "./title_overview.css";

/** Poster, name, facts and what can be done with a title. */
export function TitleOverview({ details }: TitleDetailsProps) {
  const item = details.currentItem.value;
  // The original title gets its own line only if it differs from the title, which would otherwise
  // stand there twice.
  const { title, originalTitle } = item;
  return (
    <div class="title-overview" data-focus-group="nearest">
      <Poster details={details} />
      <div class="title-overview__text">
        <DetailsMetaLine item={item} expansion={1} logoHeight={92} baseFontSize={32} alignStart />
        {originalTitle && originalTitle !== title && <p class="title-overview__original">{originalTitle}</p>}
        <Facts details={details} />
        <p class="title-overview__summary">{item.overview || details.tmdbDetails.value.overview || noOverviewText()}</p>
        <Actions details={details} />
        <Genres item={item} />
      </div>
    </div>
  );
}

function Poster({ details }: TitleDetailsProps) {
  // Draws on three sources: the loaded details, the item the page was opened with and the current
  // one. The image falls back to an icon if it can't be shown.
  const poster = posterOf(details.tmdbDetails.value, details.routeItem, details.currentItem.value);
  const picture = (
    <AppImage class="title-overview__picture" {...poster} errorView={<MissingPoster type={details.routeItem.type} />} />
  );
  // Only a movie's poster can be selected, as a tap on it starts playback at once. For other types
  // it stays a plain picture, and the remote control passes over to the buttons.
  if (details.routeItem.type !== "movie") return <div class="title-overview__poster">{picture}</div>;
  return (
    <FocusTile
      class="title-overview__poster"
      width={200}
      height={300}
      focusZoom={1.05}
      viewKey="poster"
      label={pick("Reproducir", "Play")}
      onTap={() => void details.playFromDetails()}
    >
      {picture}
    </FocusTile>
  );
}

function Facts({ details }: TitleDetailsProps) {
  const item = details.currentItem.value;
  // An unknown rating counts as 0, and 0 hides the stars and the number together. The scale of ten
  // is halved for five stars, and a star just begun is filled whole: 7 gives 3.5, which is above
  // 0, 1, 2 and 3, so four stars are filled.
  const rating = item.voteAverage ?? 0;
  // Looked up by the item the page was opened with, not the current one. If no site is found or it
  // has no alias, a fixed name is shown, so this part of the line is never blank.
  const site = find("appStateController").sites.get(details.routeItem.idSite ?? "");
  // May be a text or a number; null leaves out the year.
  const year = releaseYear(item);
  return (
    <p class="title-overview__facts">
      {rating > 0 && (
        <span class="title-overview__rating">
          {[0, 1, 2, 3, 4].map((star) => (
            <StarIcon key={star} size={16} fill={rating / 2 > star ? "currentColor" : "none"} aria-hidden="true" />
          ))}
          <strong>{rating.toFixed(1)}/10</strong>
        </span>
      )}
      <span class="title-overview__site">{site?.alias || "Lumora"}</span>
      {year && <span>{year}</span>}
    </p>
  );
}

function Actions({ details }: TitleDetailsProps) {
  // Sets both the look and the label of the favorite button, which is there for every title. Play
  // and collection appear only when the controller offers them, and play asks for the focus when
  // it does.
  const isFavorite = details.isFavorite.value;
  return (
    <div class="title-overview__actions" data-focus-group="nearest">
      {details.offersPlay.value && (
        <TvActionButton
          icon={PlayIcon}
          label={pick("Reproducir", "Play")}
          viewKey="play"
          autofocus
          busy={details.actionBusy.value}
          onTap={() => void details.playFromDetails()}
        />
      )}
      {details.tmdbDetails.value.belongsToCollection && (
        <TvActionButton
          icon={CollectionIcon}
          label={viewCollectionText()}
          viewKey="collection"
          onTap={() => details.openCollection()}
        />
      )}
      <TvActionButton
        icon={HeartIcon}
        isOn={isFavorite}
        label={isFavorite ? pick("En favoritos", "In favorites") : pick("Añadir a favoritos", "Add to favorites")}
        viewKey="favorite"
        onTap={() => void details.toggleFavorite()}
      />
    </div>
  );
}

function Genres({ item }: { readonly item: ItemBox }) {
  // Without genres the whole section goes, so that its heading doesn't stand alone.
  const genres = itemGenres(item);
  if (genres.length === 0) return null;
  return (
    <section>
      <h3 class="title-overview__heading">{pick("Géneros y categorías", "Genres and categories")}</h3>
      <div class="title-overview__genres" data-focus-group="nearest">
        {genres.map((genre) => {
          // Serves as the key for rendering and as the chip's view key, so it has to differ
          // between the genres of one title.
          const key = genreSelectionKey(genre);
          const open = () => openGenre(genreRouteArgs(genre, item));
          return <TvGenreChip key={key} viewKey={key} label={genre.name} onTap={open} />;
        })}
      </div>
    </section>
  );
}

/** Who made a title, and where. */
export function TitleCredits({ details }: TitleDetailsProps) {
  // The facts come as a fixed list of pairs, with null for what isn't known. Testing for a truthy
  // value drops an empty text too, so no label is left without a value.
  const lines = originFacts(details.currentItem.value).filter(([, value]) => value);
  if (lines.length === 0) return null;
  return (
    <p class="title-credits">
      {lines.map(([label, value]) => (
        <span key={label}>
          <strong>{label}</strong>: {value}
        </span>
      ))}
    </p>
  );
}
