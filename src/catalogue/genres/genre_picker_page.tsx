/*
 * Lists the genres from the page's arguments as buttons, with a notice if there are none. A tap
 * opens the genre and passes the whole list, media type and site along.
 */
import { useState } from "preact/hooks";
import { usePage } from "../../navigation/page_stack.tsx";
import { catalogueSiteToJson } from "../../shared/items/index.ts";
import { EmptyState, MovieIcon, PageAppBar, PageScaffold, PillButton, pick } from "../../ui_kit/index.ts";
import { openGenre, readGenreArguments } from "../sections/genre_arguments.ts";
import "./genre_picker_page.css";

/** All genres of a site. */
export function GenrePickerPage() {
  const page = usePage();
  // The arguments are read once, on the first render. The site may be absent; it is turned into
  // JSON only if there is one, as openGenre gets it in that form.
  const [{ genres, mediaType, site }] = useState(() => readGenreArguments(page.arguments));
  return (
    <PageScaffold scrolls appBar={<PageAppBar title={pick("Géneros", "Genres")} subtitle={site?.alias} />}>
      {genres.length === 0 && <EmptyState icon={MovieIcon} title={pick("Ningún título encontrado", "Not found")} />}
      <div class="genre-picker">
        {genres.map((genre) => (
          <PillButton
            key={genre}
            viewKey={genre}
            label={genre}
            onTap={() =>
              openGenre({ genreSelected: genre, mediaType, genres, site: site && catalogueSiteToJson(site) })
            }
          />
        ))}
      </div>
    </PageScaffold>
  );
}
