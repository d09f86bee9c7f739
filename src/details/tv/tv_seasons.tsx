/*
 * Lays out the TV page's seasons: a header with search and order buttons, a row of season chips,
 * the episodes of the chosen season, then recommendations. One SeasonsEpisodesController, made in
 * TvSeasons, is shared by the parts, which read its signals and call it on taps. TvSeasons itself
 * handles what crosses between the parts: focus going from episodes back to chips, focus after a
 * search, and keeping the selected chip in view.
 */
import { useSignal } from "@preact/signals";
import { useLayoutEffect, useRef } from "preact/hooks";
import {
  ArrowDownIcon,
  ArrowUpIcon,
  CloseIcon,
  FocusTile,
  leadFocusInto,
  MediaGrid,
  noEpisodesText,
  ProgressRing,
  pick,
  SearchIcon,
  scrollIntoMiddle,
  seasonName,
} from "../../ui_kit/index.ts";
import { nothingFoundText } from "../seasons/season_texts.ts";
import { SeasonsEpisodesController } from "../seasons/seasons_episodes_controller.ts";
import type { SeasonsProps } from "../seasons/seasons_header.tsx";
import { useSectionController } from "../sections/use_section_controller.ts";
import type { TitleDetailsProps } from "../title/title_details_binding.ts";
import { showEpisodeSearch } from "./episode_search_dialog.tsx";
import { TvActionButton } from "./tv_action_button.tsx";
import { TvRecommendations } from "./tv_recommendations.tsx";
import "./tv_seasons.css";

/** Seasons, the episodes of the chosen one, and what is like the series. */
export function TvSeasons({ details }: TitleDetailsProps) {
  // Created here and handed to the controller; the header reads it back as seasons.ascending.
  const ascending = useSignal(true);
  const seasons = useSectionController(
    () => new SeasonsEpisodesController({ page: details.page.value, ascending, isFront: details.isFront }),
  );
  const chips = useRef<HTMLDivElement>(null);
  const episodes = useRef<HTMLDivElement>(null);
  /** The label whose chip had the focus last. */
  const lastChip = useRef<string | null>(null);
  // The episodes come first; what follows them waits for its turn.
  const wereEpisodesLoaded = useRef(false);
  // Once true it stays true, so loading another season later doesn't take the recommendations off
  // the page.
  wereEpisodesLoaded.current ||= !seasons.loading.value;

  // Hears ArrowUp from the episode cards as it bubbles to their container. It prefers the chip
  // that had the focus last, then the selected one. When neither is in the page the event is left
  // untouched, so the usual handling of the key goes on.
  const backToChips = (event: KeyboardEvent) => {
    if (event.key !== "ArrowUp") return;
    // A null lastChip becomes the selector value "null", which equals no key of the form "season
    // 3", so the search falls to the selected chip. The lookup needs the chip's viewKey to appear
    // as its data-key.
    const keys = [lastChip.current, chipKey(seasons.selectedLabel.value)];
    const chip = keys.map((key) => chips.current?.querySelector<HTMLElement>(`[data-key="${key}"]`)).find(Boolean);
    if (!chip) return;
    // Only once a chip is found, or the key would be swallowed with nowhere to go.
    event.preventDefault();
    chip.focus({ preventScroll: true });
  };
  // Read while rendering, so a change of these signals renders again and the effect below sees new
  // dependencies.
  const [label, isAscending] = [seasons.selectedLabel.value, ascending.value];
  const labels = seasons.labels.value;
  // Runs after the chips are in the page and before they are painted, so the selected one is
  // centred without a visible jump. The order is a dependency too, because the chip may have moved
  // while the selection stayed the same.
  useLayoutEffect(() => {
    // Null while there are no chips or none is selected; nothing scrolls then.
    const chip = chips.current!.querySelector('[aria-selected="true"]');
    if (chip) scrollIntoMiddle(chip, "horizontal");
  }, [label, labels, isAscending]);
  return (
    <>
      <section class="title-details-screen__section tv-seasons" data-scroll-whole>
        <EpisodesHeader
          seasons={seasons}
          title={details.currentItem.value.title}
          onFound={() => {
            // The search may have chosen another season
            lastChip.current = null;
            // Moves on to the episodes the search has brought up, away from the header button that
            // opened the dialog.
            leadFocusInto(episodes.current!);
          }}
        />
        {seasons.query.value && (
          <p class="tv-seasons__result">
            {pick("Resultado para", "Result for")} “{seasons.query.value}”
          </p>
        )}
        <h3 class="tv-seasons__ranges-heading">{pick("Temporadas y rangos", "Seasons and ranges")}</h3>
        <div
          ref={chips}
          class="tv-seasons__chips"
          data-axis="horizontal"
          data-focus-group="selected"
          onFocusCapture={({ target }) => {
            // Focus events don't bubble, so the container listens in the capture phase. A focused
            // element without a key resets this to null.
            lastChip.current = (target as HTMLElement).dataset.key ?? null;
          }}
        >
          <RangeChips seasons={seasons} />
        </div>
        {/* biome-ignore lint/a11y/noStaticElementInteractions: only hears the keys of the cards inside */}
        <div ref={episodes} class="tv-seasons__episodes" data-autofocus onKeyDown={backToChips}>
          <EpisodeRow seasons={seasons} />
        </div>
      </section>
      {wereEpisodesLoaded.current && <TvRecommendations details={details} />}
    </>
  );
}

interface EpisodesHeaderProps extends SeasonsProps {
  readonly title: string;
  readonly onFound: () => void;
}

/**
 * Builds the buttons from the controller's state: a query changes the search label and adds the
 * clear button, and the order button shows the present order while its tap asks for the opposite.
 * onFound runs only when the search dialog's promise gives a truthy result, so closing it without
 * one leaves the focus alone.
 */
function EpisodesHeader({ seasons, title, onFound }: EpisodesHeaderProps) {
  const query = seasons.query.value;
  const isAscending = seasons.ascending.value;
  return (
    <header class="tv-seasons__header" data-focus-group="nearest">
      <h2 class="title-details-screen__heading">{pick("Episodios", "Episodes")}</h2>
      <TvActionButton
        icon={SearchIcon}
        label={query ? pick("Cambiar búsqueda", "Change search") : pick("Buscar episodio", "Search episode")}
        viewKey="search"
        onTap={() => void showEpisodeSearch(seasons).then((isDone) => isDone && onFound())}
      />
      {query && (
        <TvActionButton
          icon={CloseIcon}
          label={pick("Limpiar", "Clear")}
          viewKey="clear"
          onTap={() => seasons.clearEpisodeSearch()}
        />
      )}
      <TvActionButton
        icon={isAscending ? ArrowUpIcon : ArrowDownIcon}
        label={isAscending ? pick("Ascendente", "Ascending") : pick("Descendente", "Descending")}
        viewKey="order"
        onTap={() => seasons.sortEpisodes(isAscending ? "desc" : "asc")}
      />
      {/* The page's own head is out of sight while the focus is here. */}
      <span class="tv-seasons__title">{title}</span>
    </header>
  );
}

/**
 * Shared by the chips and by backToChips, which must build the same text to find a chip. It takes
 * the label's index, not its shown name: 3 gives "season 3".
 */
const chipKey = (label: number) => `season ${label}`;

function RangeChips({ seasons }: SeasonsProps) {
  const labels = seasons.labels.value;
  // No labels can mean two things: still loading, shown as a ring, or loaded with nothing in it,
  // shown as text.
  if (labels.length === 0)
    return seasons.loading.value ? <ProgressRing size={32} /> : <p>{pick("No hay temporadas", "No seasons")}</p>;
  return (
    <>
      {labels.map(({ text, index }) => {
        // Compares the label's own index, not its place in the array, so the selection doesn't
        // depend on the order of the chips.
        const isSelected = index === seasons.selectedLabel.value;
        return (
          <FocusTile
            key={index}
            class="tv-seasons__chip"
            width={245}
            height={56}
            focusZoom={1.03}
            role="tab"
            selected={isSelected}
            viewKey={chipKey(index)}
            onTap={() => void seasons.loadEpisodes(index)}
          >
            <span class="tv-seasons__chip-label">{seasonName(text)}</span>
          </FocusTile>
        );
      })}
    </>
  );
}

/**
 * The order of the checks matters: an empty list says nothing until loading ends, and a search
 * without results has its own text, which must come before the general one for a season without
 * episodes.
 */
function EpisodeRow({ seasons }: SeasonsProps) {
  if (seasons.loading.value) return <ProgressRing />;
  if (seasons.isNothingFound.value) return <p>{nothingFoundText(seasons.query.value)}</p>;
  if (seasons.episodes.value.length === 0) return <p>{noEpisodesText()}</p>;
  // Differs for each season and order, such as "episodes 2 true", so that one row's key is not
  // taken for another's. The grid gets the episodes signal itself, not its present value.
  const key = `episodes ${seasons.selectedLabel.value} ${seasons.ascending.value}`;
  return <MediaGrid form="row" items={seasons.episodes} viewKey={key} label={pick("Episodios", "Episodes")} />;
}
