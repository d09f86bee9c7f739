/*
 * Searches the current site and shows its titles as a grid. The scaffold gets the SiteSearch to
 * work with, while this page reads the search's state and picks the view for it: nothing when
 * idle, a grid, a retry or a note that nothing was found. On a TV it also offers the way to the
 * search over all sites.
 */
import { useState } from "preact/hooks";
import { find } from "../../services/registry.ts";
import { EmptyState, ErrorIcon, MediaGrid, PillButton, pick, RetryButton, SearchIcon } from "../../ui_kit/index.ts";
import { SearchScaffold } from "./search_scaffold.tsx";
import { SiteSearch } from "./site_search.ts";

/** Searches the current site. */
export function SearchPage() {
  const { currentSite, isTv } = find("appStateController");
  // Created once, so that results and the last search survive new renders.
  const [search] = useState(() => new SiteSearch());
  const site = currentSite.value;
  return (
    <SearchScaffold
      search={search}
      placeholder={pick("Buscar", "Search") + (site?.alias ? ` · ${site.alias}` : "")}
      siteId={site?.id ?? null}
      offer={isTv && <GlobalSearchTile />}
      hasOwnScrolling
    >
      {search.state.value.kind === "idle" ? null : <Results search={search} />}
    </SearchScaffold>
  );
}

function Results({ search }: { readonly search: SiteSearch }) {
  const state = search.state.value;
  // Kept apart from an empty result: no answer can be retried, while an answer without titles is
  // final.
  if (state.kind === "failed") {
    return (
      <EmptyState icon={ErrorIcon} title={pick("El sitio no responde", "The site doesn't answer")}>
        <RetryButton look="filled" onTap={() => void search.retry()} />
      </EmptyState>
    );
  }
  // While loading there are no items yet, and the grid is still drawn with its loading mark. Only
  // a finished search without titles gets past the next check.
  const items = state.kind === "found" ? state.items : [];
  const isLoading = state.kind === "loading";
  if (items.length > 0 || isLoading) return <MediaGrid items={items} isLoading={isLoading} viewKey="results" />;
  return <EmptyState icon={SearchIcon} title={pick("Ningún título encontrado", "Not found")} />;
}

/** The sheet that offers both searches belongs to the layout for phones. */
function GlobalSearchTile() {
  return (
    // As wide as the page, so that arrow keys never pass the short button by
    <div style={{ padding: "var(--space-4) var(--page-margin) 0" }} data-focus-group="nearest">
      <PillButton
        icon={SearchIcon}
        viewKey="search-all"
        label={pick("Buscar en todos los sitios", "Search every site")}
        onTap={() => void find("navigator").toNamed("/searchEverywhere")}
      />
    </div>
  );
}
