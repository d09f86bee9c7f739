/*
 * Lays out the long description of a title: tagline, overview, genres, team, a table of facts, the
 * collection and, for a movie, release dates and trailers. The item comes in as a plain value, so
 * the tab changes when its parent renders it with another one. Facts turns the fields into texts
 * and leaves it to InfoRow to drop a row without a value, which is why missing data are passed on
 * as null instead of being checked at each row.
 */
import { openGenre } from "../../../catalogue/sections/genre_arguments.ts";
import { find } from "../../../services/registry.ts";
import { isTorrentSite, tmdbImageUrl } from "../../../shared/items/index.ts";
import type { Item } from "../../../shared/messages/index.ts";
import { AppImage, pick, ReadMoreText } from "../../../ui_kit/index.ts";
import { catalogueTerm, countryName } from "../../catalogue_terms.ts";
import { CardStrip } from "../../sections/card_strip.tsx";
import { GenreChip } from "../../sections/genre_chips.tsx";
import { FeaturedTeamSection } from "../../sections/person_cards.tsx";
import { ReleaseDatesSection } from "../../sections/release_dates_section.tsx";
import { TrailersSection } from "../../sections/trailers_section.tsx";
import { CollectionBanner } from "../collection_banner.tsx";
import { InfoRow } from "./info_row.tsx";
import {
  episodeText,
  formatMoneyShort,
  formatRuntime,
  informationHeading,
  languageDisplayName,
  longDate,
} from "./info_texts.ts";
import "./info_tab.css";

interface InfoTabProps {
  readonly item: Item;
  /**
   * Called when the collection banner is tapped; the tab itself doesn't know how a collection is
   * opened.
   */
  readonly onCollection: () => void;
}

/** Everything that is known of a title. */
export function InfoTab({ item, onCollection }: InfoTabProps) {
  const { type } = item;
  // There may be no current site. The collection banner is left out only when there is one and it
  // is a torrent site, so without a site it still shows.
  const site = find("appStateController").currentSite.value;
  return (
    <div class="info-tab">
      {item.tagline && <p class="info-tab__tagline">{item.tagline}</p>}
      {item.overview && <ReadMoreText text={item.overview} />}
      {item.genres && item.genres.length > 0 && (
        <CardStrip title={pick("Géneros", "Genres")} viewKey="genres">
          {item.genres.map(({ id, name }) => (
            <GenreChip
              key={id}
              label={name}
              onTap={() => openGenre({ genreSelected: name, genreId: id, catalogV3: true, mediaType: type })}
            />
          ))}
        </CardStrip>
      )}
      <FeaturedTeamSection item={item} />
      <section>
        <h2 class="section-title">{informationHeading(type)}</h2>
        {type === "movie" && <ReleaseDatesSection item={item} />}
        <Facts item={item} />
      </section>
      {!(site && isTorrentSite(site)) && <CollectionBanner item={item} onTap={onCollection} />}
      {type === "movie" && <TrailersSection item={item} />}
    </div>
  );
}

/**
 * Builds the table from top to bottom, with rows for series and movies added by type. A null value
 * removes its row, label included. Texts that can come out empty, such as joined names or an
 * unknown language, are turned into null with "||" before they are passed on.
 */
function Facts({ item }: { readonly item: Item }) {
  const isSeries = item.type === "tv";
  // Names and flag codes are both mapped from this list, because InfoRow splits the names at the
  // commas and pairs them with the codes by position. Filtering or sorting one of them alone would
  // put flags beside the wrong countries.
  const countries = item.productionCountries ?? [];
  // Joined by line breaks, not commas. Without flags InfoRow returns the text whole, so a comma
  // within a company's name does no harm.
  const companies = item.productionCompanies ?? [];
  // Networks without a logo are skipped. If at least one has a logo, the row gets an empty value,
  // which InfoRow accepts because the pictures are passed as children; if none has, null removes
  // the row.
  const networks = item.networks ?? [];
  // Zero is a known count and shows as "0"; null alone hides the row. Runtime is handled the other
  // way: there 0 is turned into null and gives no row.
  const count = (number: number | null) => (number === null ? null : String(number));
  return (
    <dl class="info-rows info-tab__facts">
      <InfoRow label={pick("Título original", "Original title")} value={item.originalTitle} />
      {isSeries && (
        <>
          <InfoRow label={pick("Primera emisión", "First air date")} value={longDate(item.firstAirDate)} />
          <InfoRow label={pick("Ultima emisión", "Last air date")} value={longDate(item.lastAirDate)} />
          <InfoRow label={pick("Temporadas", "Seasons")} value={count(item.numberOfSeasons)} />
          <InfoRow label={pick("Episodios emitidos", "Episode count")} value={count(item.numberOfEpisodes)} />
          <InfoRow
            label={pick("Proximo episodio emitido", "Next episode to air")}
            value={episodeText(item.nextEpisodeToAir)}
          />
          <InfoRow
            label={pick("Último episodio emitido", "Last episode to air")}
            value={episodeText(item.lastEpisodeToAir)}
          />
          <InfoRow label={pick("Cadenas", "Networks")} value={networks.some(({ logoPath }) => logoPath) ? "" : null}>
            <span class="info-tab__networks">
              {networks.map(
                ({ id, name, logoPath }) =>
                  logoPath && (
                    <AppImage
                      key={id}
                      src={tmdbImageUrl(logoPath, "w45")}
                      fit="contain"
                      label={name}
                      errorView={name}
                    />
                  ),
              )}
            </span>
          </InfoRow>
        </>
      )}
      <InfoRow label={pick("Estado", "Status")} value={item.status && catalogueTerm(item.status)} />
      <InfoRow label={pick("Duración", "Runtime")} value={formatRuntime(item.runtime || null)} />
      <InfoRow
        label={pick("Lenguaje Original", "Original language")}
        value={languageDisplayName(item.originalLanguage) || null}
      />
      <InfoRow
        label={pick("Producción", "Production")}
        value={countries.map(({ iso31661, name }) => countryName(iso31661, name)).join(",") || null}
        flags={countries.map(({ iso31661 }) => iso31661.toLowerCase())}
      />
      <InfoRow label={pick("Compañías", "Companies")} value={companies.map(({ name }) => name).join("\n") || null} />
      {item.type === "movie" && (
        <>
          <InfoRow label={pick("Presupuesto", "Budget")} value={dollars(item.budget)} />
          <InfoRow label={pick("Recaudación", "Revenue")} value={dollars(item.revenue)} />
        </>
      )}
    </dl>
  );
}

/**
 * Gives a text for unknown amounts too, so a movie keeps its budget and revenue rows: null and 0
 * become dashes, 2,500,000 becomes "$2.5 M". The check also keeps to the range from 1 on that
 * formatMoneyShort asks for.
 */
function dollars(amount: number | null): string {
  return amount !== null && amount >= 1 ? `$${formatMoneyShort(amount)}` : "----------";
}
