/*
 * Checks that genre arguments keep their meaning from `genreRouteArgs` through
 * `readGenreArguments`, and which site `siteAskedFor` derives from them.
 */
import { expect, test } from "vitest";
import { genreRefFromId } from "../../shared/items/index.ts";
import { ItemBox } from "../../shared/messages/index.ts";
import { genreRouteArgs, readGenreArguments, siteAskedFor } from "./genre_arguments.ts";

const episodeOf = (idSite: string) =>
  ItemBox.make({ id: "x", title: "x", type: "episode", updatedAt: 0, imageUrl: "", idProvPairsSlug: "{}", idSite });

test.each([
  ["marea", "Lumora1"],
  ["Lumora", "Lumora"],
])("the genre of an episode from %s is asked for at %s", (site, expected) => {
  // The episode type has to come out as "tv", and a site outside the own catalogue has to give way
  // to "Lumora1".
  const args = readGenreArguments(genreRouteArgs(genreRefFromId(18), episodeOf(site)));
  expect(args).toMatchObject({ genreSelected: "Drama", mediaType: "tv", genreId: 18, categoryId: null });
  expect(siteAskedFor(args)).toBe(expected);
});

test.each([
  [{ site: { id: "marea" }, catalogV3: true }, "marea"],
  [new Map<string, unknown>([["catalogV3", true]]), "Lumora1"],
])("arguments of any form: %o", (value, site) => {
  // In the first case the site's id wins over `catalogV3`; in the second `catalogV3` alone
  // decides, so no current site is looked up.
  const args = readGenreArguments(value);
  expect([args.genreSelected, args.mediaType, siteAskedFor(args)]).toEqual(["Estrenos", "movie", site]);
});
