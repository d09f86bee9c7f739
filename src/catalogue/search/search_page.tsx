import { useSignal } from "@preact/signals";
import { useEffect, useState } from "preact/hooks";
import { find } from "../../services/registry.ts";
import {
  EmptyState,
  ErrorIcon,
  MediaGrid,
  PageScaffold,
  PillButton,
  pick,
  RefreshIcon,
  SearchIcon,
} from "../../ui_kit/index.ts";
import { GlobalSearchPage } from "./global_search_page.tsx";
import { PopularSearches, SearchBar } from "./search_bar.tsx";
import { SiteSearch } from "./site_search.ts";

/** Searches the current site. */
export function SearchPage() {
  const { currentSite, isTv } = find("appStateController");
  const [search] = useState(() => new SiteSearch());
  const text = useSignal("");
  useEffect(() => () => search.clear(), [search]);
  useEffect(() => {
    if (!text.value) search.clear();
  }, [text.value, search]);
  const start = (term: string) => {
    text.value = term;
    void search.search(term);
  };
  const site = currentSite.value;
  const state = search.state.value;
  return (
    <PageScaffold
      scrolls={state.kind === "idle"}
      appBar={
        <SearchBar
          text={text}
          placeholder={pick("Buscar", "Search") + (site?.alias ? ` · ${site.alias}` : "")}
          onSearch={start}
        />
      }
    >
      {state.kind === "idle" && (
        <>
          {isTv && <GlobalSearchTile />}
          <PopularSearches siteId={site?.id ?? null} onChoose={start} />
        </>
      )}
      {state.kind === "loading" && <MediaGrid items={[]} isLoading viewKey="results" />}
      {state.kind === "failed" && (
        <EmptyState icon={ErrorIcon} title={pick("El sitio no responde", "The site doesn't answer")}>
          <PillButton
            look="filled"
            icon={RefreshIcon}
            label={pick("Reintentar", "Try again")}
            onTap={() => void search.search(text.value)}
          />
        </EmptyState>
      )}
      {state.kind === "found" &&
        (state.items.length > 0 ? (
          <MediaGrid items={state.items} viewKey="results" />
        ) : (
          <EmptyState icon={SearchIcon} title={pick("Ningún título encontrado", "Not found")} />
        ))}
    </PageScaffold>
  );
}

/** The sheet that offers both searches belongs to the layout for phones. */
function GlobalSearchTile() {
  return (
    <div style={{ padding: "var(--space-4) var(--page-margin) 0" }}>
      <PillButton
        icon={SearchIcon}
        viewKey="search-all"
        label={pick("Buscar en todos los sitios", "Search every site")}
        onTap={() => void find("navigator").push(GlobalSearchPage)}
      />
    </div>
  );
}
