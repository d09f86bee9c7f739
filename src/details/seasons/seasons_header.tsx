/*
 * Draws the bar above the episodes of a series: a search field, an order menu and the seasons to
 * choose from. The components keep no state of their own. Each reads the signals of the one
 * SeasonsEpisodesController handed down to it and passes what the user does back to that
 * controller's methods, so a changed signal is what draws them again.
 */
import {
  ArrowDownIcon,
  ArrowUpIcon,
  CloseIcon,
  MenuButton,
  PillButton,
  ProgressLine,
  pick,
  RefreshIcon,
  SearchIcon,
  SeasonTabBar,
  seasonName,
  TextField,
} from "../../ui_kit/index.ts";
import { searchHint } from "./season_texts.ts";
import type { SeasonsEpisodesController } from "./seasons_episodes_controller.ts";
import "./seasons_header.css";

export interface SeasonsProps {
  readonly seasons: SeasonsEpisodesController;
}

/** Search, order and the seasons to choose from. */
export function SeasonsHeader({ seasons }: SeasonsProps) {
  // Without servers there is nothing to search, sort or load again, so the message takes the place
  // of the whole bar, tools included.
  if (seasons.servers.length === 0) {
    return (
      <p class="seasons-header seasons-header--none">
        {pick("No se encontraron temporadas en el proveedor.", "No seasons were found at the provider.")}
      </p>
    );
  }
  return (
    <div class="seasons-header">
      <div class="seasons-header__tools">
        <EpisodeSearchField seasons={seasons} />
        <OrderMenu seasons={seasons} />
      </div>
      <SeasonChoice seasons={seasons} />
    </div>
  );
}

function EpisodeSearchField({ seasons }: SeasonsProps) {
  // The field shows searchText, while the clear button depends on query, a separate signal. The
  // leading button submits the text of this draw, through the same call that onSubmit makes.
  const text = seasons.searchText.value;
  return (
    <TextField
      kind="search"
      label={pick("Buscar episodio", "Search episode")}
      placeholder={searchHint()}
      value={text}
      onInput={(value) => seasons.setEpisodeQuery(value)}
      onSubmit={(value) => void seasons.submitEpisodeQuery(value)}
      leading={
        <PillButton
          small
          look="plain"
          icon={SearchIcon}
          name={pick("Buscar episodio", "Search episode")}
          onTap={() => void seasons.submitEpisodeQuery(text)}
        />
      }
      trailing={
        seasons.query.value && (
          <PillButton
            small
            look="plain"
            icon={CloseIcon}
            name={pick("Limpiar", "Clear")}
            onTap={() => seasons.clearEpisodeSearch()}
          />
        )
      }
    />
  );
}

function OrderMenu({ seasons }: SeasonsProps) {
  // Both entries take their mark from this one value, so exactly one of them is selected. The
  // arrow shows the order in force, not the one a tap would choose.
  const isAscending = seasons.ascending.value;
  return (
    <MenuButton
      icon={isAscending ? ArrowUpIcon : ArrowDownIcon}
      name={pick("Ordenar episodios", "Sort episodes")}
      entries={() => [
        {
          label: pick("Ascendente", "Ascending"),
          isSelected: isAscending,
          run: () => seasons.sortEpisodes("asc"),
        },
        {
          label: pick("Descendente", "Descending"),
          isSelected: !isAscending,
          run: () => seasons.sortEpisodes("desc"),
        },
      ]}
    />
  );
}

function SeasonChoice({ seasons }: SeasonsProps) {
  // The order of the checks matters: tabs that exist stay in place even while loading is true.
  // Only without tabs does loading decide between the progress line and the retry button. The
  // retry reads selectedServer at the moment of the tap, not when the button was drawn.
  const tabs = seasons.rangeTabs.value;
  if (tabs) return <SeasonTabBar controller={tabs} labels={seasons.labels.value.map(({ text }) => seasonName(text))} />;
  if (seasons.loading.value) return <ProgressLine />;
  return (
    <div class="seasons-header__retry">
      <PillButton
        look="plain"
        icon={RefreshIcon}
        label={pick("Reintentar temporadas", "Retry seasons")}
        onTap={() => void seasons.loadSeasons(seasons.selectedServer.value)}
      />
    </div>
  );
}
