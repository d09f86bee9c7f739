/*
 * Renders the catalogue sections of one genre, taken from the arguments that the current page was
 * opened with. Those arguments become a request for a sections controller that the page owns, and
 * the sections view draws whatever that controller publishes. Leaving the page disposes the
 * controller.
 */
import { useEffect, useState } from "preact/hooks";
import { usePage } from "../../navigation/page_stack.tsx";
import { DataMain } from "../../shared/messages/index.ts";
import { PageAppBar, PageScaffold } from "../../ui_kit/index.ts";
import { type GenreArguments, readGenreArguments, siteAskedFor } from "../sections/genre_arguments.ts";
import { SectionsController } from "../sections/sections_controller.ts";
import { SectionsView } from "../sections/sections_view.tsx";

/** The titles of one genre. */
export function GenresPage() {
  const page = usePage();
  // Read once, so that the object stays the same between renders. A new one each time would run
  // the effect again and dispose the controller in use.
  const [args] = useState(() => readGenreArguments(page.arguments));
  const [sections] = useState(() => new SectionsController());
  useEffect(() => {
    void sections.open(requestFor(args));
    return () => sections.dispose();
  }, [args, sections]);
  return (
    <PageScaffold appBar={<PageAppBar title={args.genreSelected} />}>
      <SectionsView controller={sections} skeleton="grid" />
    </PageScaffold>
  );
}

/**
 * Leaves out keys that have no value instead of sending null or false: with only genreId set,
 * genre holds just that key.
 */
function requestFor(args: GenreArguments) {
  const { genreSelected, mediaType, genres, genreId, categoryId, catalogV3 } = args;
  return {
    siteId: siteAskedFor(args),
    page: DataMain.make({ title: genreSelected, mediaType, sections: [], genres }),
    genre: {
      ...(genreId !== null && { genreId }),
      ...(categoryId !== null && { categoryId }),
      ...(catalogV3 && { catalogV3 }),
    },
  };
}
