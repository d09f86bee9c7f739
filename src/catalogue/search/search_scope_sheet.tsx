import { find } from "../../services/registry.ts";
import { SearchPage } from "./search_page.tsx";

/** Opens the search. */
export async function showSearchScopeSheet(): Promise<void> {
  void find("navigator").push(SearchPage);
}
