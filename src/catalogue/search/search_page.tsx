import { EmptyState, PageAppBar, PageScaffold, pick, SearchIcon } from "../../ui_kit/index.ts";

/** Searches the current site. */
export function SearchPage() {
  return (
    <PageScaffold appBar={<PageAppBar title={pick("Buscar", "Search")} />}>
      <EmptyState icon={SearchIcon} title={pick("Todavía no se puede buscar", "Searching isn't possible yet")} />
    </PageScaffold>
  );
}
