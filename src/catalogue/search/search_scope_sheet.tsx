/*
 * Shows a bottom sheet with one row for the current site and one for every site, then opens the
 * search page that was picked. A row hands its route to the sheet's `close`, the route becomes the
 * sheet's result, and the navigation starts once that result has come.
 */
import { find } from "../../services/registry.ts";
import { errorText, log } from "../../shared/log.ts";
import { type Icon, MovieIcon, pick, SearchIcon, showBottomSheet, WebsiteIcon } from "../../ui_kit/index.ts";
import { searchedSitesText } from "./global_search.ts";
import "./search_scope_sheet.css";

/** Asks where to search, and opens the page for it. Ends when the sheet is closed: false when that failed. */
export async function showSearchScopeSheet(): Promise<boolean> {
  try {
    const chosen = await showBottomSheet<string>({
      label: pick("Buscar", "Search"),
      content: ({ close }) => <SearchScopeDialog onChoose={close} />,
    }).result;
    // A sheet closed without a choice opens nothing, yet still counts as a success. The navigation
    // isn't awaited, so a rejection of it doesn't reach the catch below or turn the answer into
    // false.
    if (chosen) void find("navigator").toNamed(chosen);
    return true;
  } catch (error) {
    log(`The search could not be opened: ${errorText(error)}`);
    return false;
  }
}

function SearchScopeDialog({ onChoose }: { readonly onChoose: (route: string) => void }) {
  // The alias and the language are joined for the first row; a missing part is filtered out, so an
  // alias alone stands without a separator, and with no current site the detail is an empty text.
  const site = find("appStateController").currentSite.value;
  return (
    <div class="search-scope">
      <h2 class="search-scope__title">{pick("¿Dónde quieres buscar?", "Where do you want to search?")}</h2>
      <ScopeRow
        icon={MovieIcon}
        viewKey="search-this"
        title={pick("En este sitio", "This site")}
        detail={[site?.alias ?? "", site?.lang ?? ""].filter(Boolean).join(" · ")}
        onTap={() => onChoose("/search")}
      />
      <ScopeRow
        icon={WebsiteIcon}
        viewKey="search-all"
        title={pick("En todos los sitios", "Every site")}
        detail={searchedSitesText()}
        onTap={() => onChoose("/searchEverywhere")}
      />
    </div>
  );
}

interface ScopeRowProps {
  readonly icon: Icon;
  readonly title: string;
  readonly detail: string;
  readonly viewKey: string;
  readonly onTap: () => void;
}

function ScopeRow({ icon: IconView, title, detail, viewKey, onTap }: ScopeRowProps) {
  return (
    <button type="button" class="search-scope__row" data-key={viewKey} onClick={onTap}>
      <span class="search-scope__icon">
        <IconView size={22} aria-hidden="true" />
      </span>
      <span>
        <strong class="search-scope__name">{title}</strong>
        <span class="search-scope__detail">{detail}</span>
      </span>
      <SearchIcon class="search-scope__sign" size={20} aria-hidden="true" />
    </button>
  );
}
