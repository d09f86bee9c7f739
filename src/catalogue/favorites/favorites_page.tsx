import { BookmarkIcon, EmptyState, PageAppBar, PageScaffold, pick } from "../../ui_kit/index.ts";

/** Favourites and history. */
export function FavoritesPage() {
  return (
    <PageScaffold appBar={<PageAppBar title={pick("Favoritos", "Favorites")} automaticBack={false} />}>
      <EmptyState
        icon={BookmarkIcon}
        title={pick("No hay favoritos", "No favorites")}
        text={pick("Aquí estarán los títulos que guardes.", "The titles that you save will be here.")}
      />
    </PageScaffold>
  );
}
