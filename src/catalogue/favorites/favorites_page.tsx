/*
 * Shows two stored lists in tabs, each with its own StoredTitles, while both share one
 * PresentNames. Coming to the front or changing the tab reads the list in view; its items then
 * pass through the names to the grid, which reports what is on screen so that those names can be
 * looked up. Opening an item goes back to the stored entry where an episode is concerned, because
 * the grid shows it under the name of its series.
 */
import { effect } from "@preact/signals";
import { useEffect, useMemo, useState } from "preact/hooks";
import { ToHomeTab } from "../../app_state/to_home_tab.tsx";
import { usePage } from "../../navigation/page_stack.tsx";
import { find } from "../../services/registry.ts";
import type { ItemBox } from "../../shared/messages/index.ts";
import {
  BookmarkIcon,
  EmptyState,
  ErrorIcon,
  HistoryIcon,
  MediaGrid,
  openItem,
  PageAppBar,
  PageScaffold,
  pick,
  RetryButton,
  showBottomSheet,
  TabBar,
  TabController,
  TabView,
} from "../../ui_kit/index.ts";
import { ItemOptionsSheet } from "../item_options/item_options_sheet.tsx";
import { PresentNames } from "./present_names.ts";
import { type StoredList, StoredTitles, withSiteId } from "./stored_titles.ts";

/** Favourites and history. */
export function FavoritesPage() {
  const page = usePage();
  const state = find("appStateController");
  // The state initialisers run once, so the chosen tab, the lists and the names already found
  // outlast each render.
  const [tabs] = useState(() => new TabController(2));
  const [favorites] = useState(() => new StoredTitles("favorites"));
  const [history] = useState(() => new StoredTitles("history"));
  const [names] = useState(() => new PresentNames());
  // Other pages change both lists; each is read when it is looked at.
  useEffect(
    () =>
      effect(() => {
        // Both signals are tracked here: a return to this page or another tab reads again, and
        // while the page is behind others nothing is read. The index follows the order of the
        // tabs, 0 for favourites and 1 for history.
        if (page.isFront.value) void [favorites, history][tabs.index.value]!.read();
      }),
    [page, favorites, history, tabs],
  );
  const labels = [pick("Favoritos", "Favorites"), pick("Historial", "History")];
  return (
    <PageScaffold
      appBar={
        <PageAppBar
          automaticBack={false}
          leading={state.isTv ? undefined : <ToHomeTab />}
          title={state.isTv ? undefined : labels[tabs.index.value]}
          tabs={<TabBar controller={tabs} labels={labels} icons={[BookmarkIcon, HistoryIcon]} scrolls={state.isTv} />}
        />
      }
    >
      <TabView controller={tabs}>
        {[
          () => <StoredGrid list="favorites" titles={favorites} names={names} />,
          () => <StoredGrid list="history" titles={history} names={names} />,
        ]}
      </TabView>
    </PageScaffold>
  );
}

interface StoredGridProps {
  readonly list: StoredList;
  readonly titles: StoredTitles;
  readonly names: PresentNames;
}

function StoredGrid({ list, titles, names }: StoredGridProps) {
  // Without the memo each render would make a new computed signal. Reading its value lets the grid
  // render again when items or names change.
  const items = useMemo(() => names.of(titles.items), [titles, names]).value;
  // An episode plays under its own name
  const chosen = (item: ItemBox) =>
    (item.type === "episode" && titles.items.peek()?.find(({ id }) => id === item.id)) || item;
  // Only a first reading that failed takes the whole view; after a later failure the older entries
  // stay in the grid.
  if (!items && titles.hasFailed.value) {
    return (
      <EmptyState icon={ErrorIcon} title={pick("No se pudo leer la lista", "The list could not be read")}>
        <RetryButton look="filled" onTap={() => void titles.read()} />
      </EmptyState>
    );
  }
  // Null isn't empty: it means that nothing has come yet, and the grid below shows that as
  // loading.
  if (items?.length === 0) return <EmptyList list={list} />;
  // On a TV the key already acts when it goes down.
  const canHold = list === "history" && !find("appStateController").isTv;
  return (
    <MediaGrid
      postersOnly
      items={items ?? []}
      isLoading={!items}
      viewKey={list}
      onShown={(shown) => names.show(shown)}
      onItem={(item) => openItem(withSiteId(chosen(item)))}
      onLongPress={canHold ? (item) => void showHistoryOptions(chosen(item), titles) : undefined}
    />
  );
}

function EmptyList({ list }: { readonly list: StoredList }) {
  return list === "favorites" ? (
    <EmptyState
      icon={BookmarkIcon}
      title={pick("No hay favoritos", "No favorites")}
      text={pick("Aquí estarán los títulos que guardes.", "The titles that you save will be here.")}
    />
  ) : (
    <EmptyState
      icon={HistoryIcon}
      title={pick("No hay historial", "No history")}
      text={pick("Aquí estará lo que hayas visto.", "What you have watched will be here.")}
    />
  );
}

/**
 * The sheet gets both ids: the site's for the title, and the full stored one for the history
 * entry.
 */
async function showHistoryOptions(item: ItemBox, history: StoredTitles): Promise<void> {
  await showBottomSheet({
    label: item.title,
    content: ({ close }) => <ItemOptionsSheet item={withSiteId(item)} historyId={item.id} close={close} />,
  }).result;
  // Reads only once the sheet has closed, so that a change made there shows in the grid.
  await history.read();
}
