/*
 * Draws a search over many sites while its answers are still coming in. GlobalSearch holds the
 * state and this page only reads it: sites with titles get a row each, and notes below name those
 * still waiting and those that failed. An empty state replaces all this only when no site is left
 * to wait for and none found anything.
 */
import { useState } from "preact/hooks";
import { EmptyState, ErrorIcon, MediaGrid, ProgressRing, pick, RetryButton, SearchIcon } from "../../ui_kit/index.ts";
import { GlobalSearch, type GlobalSearchState, searchedSitesText } from "./global_search.ts";
import { SearchScaffold } from "./search_scaffold.tsx";
import "./global_search_page.css";

/** Searches one title in every site. */
export function GlobalSearchPage() {
  const [search] = useState(() => new GlobalSearch());
  // Null until something is searched for, which leaves the results out.
  const state = search.state.value;
  const sites = searchedSitesText();
  return (
    <SearchScaffold search={search} placeholder={pick(`Buscar en ${sites}`, `Search ${sites}`)} siteId={null}>
      {state && <Results state={state} onRetry={() => void search.retryFailed()} />}
    </SearchScaffold>
  );
}

function Results({ state, onRetry }: { readonly state: GlobalSearchState; readonly onRetry: () => void }) {
  const { results, waiting, failed } = state;
  // An empty alias falls back to the name too, which ?? wouldn't do.
  const names = failed.map((site) => site.alias || site.name).join(", ");
  const retry = <RetryButton small onTap={onRetry} />;
  // If one site answers with an empty list and the other fails, the failed one is named and can be
  // retried. If both answer with empty lists, the title simply wasn't found. A retry moves the
  // failed sites back to waiting, so the page leaves this branch again.
  if (results.length === 0 && waiting.length === 0) {
    return failed.length > 0 ? (
      <EmptyState
        icon={ErrorIcon}
        title={pick("No hubo resultados", "No results")}
        text={pick(`Sin respuesta de ${names}.`, `No answer from ${names}.`)}
      >
        {retry}
      </EmptyState>
    ) : (
      <EmptyState icon={SearchIcon} title={pick("Ningún título encontrado", "Not found")} />
    );
  }
  // Without results at least one site is still waiting here, so the loading row below can't
  // outlast the search.
  return (
    <div class="global-search">
      {results.map(({ site, items }) => (
        <section key={site.id} class="global-search__site" data-key={site.id}>
          <h2 class="global-search__name">
            {site.alias || site.name}
            <span class="global-search__count">{items.length}</span>
          </h2>
          <MediaGrid form="row" items={items} label={site.alias || site.name} viewKey={site.id} />
        </section>
      ))}
      {results.length === 0 && <MediaGrid form="row" items={[]} isLoading viewKey="waiting" />}
      {waiting.length > 0 && (
        <p class="global-search__note" role="status">
          <ProgressRing size={20} />
          {pick("Buscando en", "Searching")} {waiting.map((site) => site.alias || site.name).join(", ")}
        </p>
      )}
      {failed.length > 0 && (
        <p class="global-search__note">
          {pick(`Sin respuesta de ${names}.`, `No answer from ${names}.`)}
          {retry}
        </p>
      )}
    </div>
  );
}
