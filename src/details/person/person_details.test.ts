/*
 * Checks the page of a person in three parts: the loaded details and gallery, the ids under which
 * known titles appear, and the facts written about them. Services are started for every test with
 * handlers that answer at once from the data here. The facts are checked through a plain function
 * with a fixed day, so their ages don't depend on when the tests run.
 */
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { type RunningServices, startServices } from "../../app/testing/running_services.ts";
import {
  publishEngineConfiguration,
  readEngineConfiguration,
} from "../../content_engine/startup/engine_configuration.ts";
import { find } from "../../services/registry.ts";
import { Cast, Item, ItemBox, People } from "../../shared/messages/index.ts";
import { PersonDetailsController } from "./person_details_controller.ts";
import { personFacts } from "./person_facts.ts";

/**
 * The person as a film's credits name them. Its name and photo are expected in the gallery, where
 * the details have no name.
 */
const credit = Cast.make({
  adult: false,
  gender: 0,
  originalName: "",
  creditId: "",
  id: 7,
  name: "Vera Lindholm",
  popularity: 12.34,
  character: "Captain",
  profilePath: "/own.jpg",
});
/**
 * The name is blank and the birthplace has spaces around it on purpose, to show the fallback and
 * the trimming.
 */
const person = People.make({
  adult: false,
  name: "",
  alsoKnownAs: [],
  birthday: "1960-06-15",
  placeOfBirth: " Oslo ",
  gender: 1,
  knownForDepartment: "Acting",
});

const title = (id: string, type: "movie" | "tv" | "episode", idTmdb: number) =>
  ItemBox.make({ id, title: id, type, idTmdb, updatedAt: 0, idProvPairsSlug: "{}" });
/**
 * The first two share the number 1 but differ in type, so a number alone can't identify a title.
 */
const titles = [title("tmdb-movie-1", "movie", 1), title("tmdb-tv-1", "tv", 1), title("tmdb-tv-2", "tv", 2)];

let services: RunningServices | null = null;

beforeEach(async () => {
  services = await startServices({
    handlers: {
      GetPeopleReq({ personId }, connection) {
        // An answer for another person comes first; taking it would leave the details null.
        connection.send("GetPeopleResp", { personId: personId + 1, people: null });
        connection.send("GetPeopleResp", { personId, people: person });
      },
      GetItemBoxPeopleReq({ personId }, connection) {
        connection.send("GetItemBoxPeopleResp", { personId, items: titles });
      },
      GetPeopleImagesReq({ personId }, connection) {
        // Out of order on purpose, with one path repeated, one with a leading space and one
        // without votes.
        const profiles = [
          { file_path: "/few.jpg", vote_count: 2 },
          { file_path: " /many.jpg", vote_count: 9 },
          { file_path: "/none.jpg" },
          { file_path: "/few.jpg", vote_count: 1 },
        ];
        connection.send("GetPeopleImagesResp", { personId, images: JSON.stringify({ id: personId, profiles }) });
      },
    },
  });
  publishEngineConfiguration(readEngineConfiguration({ eeuurr: "" })!);
  // The expected labels, such as "Born" and "Role", are the English ones.
  find("themeService").setAppLocale("en", false);
});

afterEach(() => services?.close());

test("A person's own answer is taken; the gallery begins with the photo most voted for and ends with the credit's", async () => {
  const controller = new PersonDetailsController({ item: Item.make({ id: 1, type: "movie" }), cast: credit });
  // The "or" is false only when both have finished loading.
  await vi.waitFor(() => expect(controller.loadingPerson.value || controller.loadingTitles.value).toBe(false));
  expect(controller.person.value).toEqual(person);

  await controller.openPersonGallery();
  const { galleryItems, title } = find("navigator").pages.value.at(-1)!.arguments as {
    galleryItems: { url: string }[];
    title: string;
  };
  expect(title).toBe("Vera Lindholm");
  // With 9 votes many.jpg leads, few.jpg follows with 2 and none.jpg comes after it. The repeated
  // few.jpg appears once, and the credit's own photo closes the list.
  expect(galleryItems.map(({ url }) => url.split("/").at(-1))).toEqual(["many.jpg", "few.jpg", "none.jpg", "own.jpg"]);
  controller.dispose();
});

test("A title has one id, whether the viewer, a site or a person's list knew it first", async () => {
  const store = find("persistentBox");
  // The store now knows film 1 and show 1 under ids of siteA, and film 3 under its tmdb id.
  await store.toggleFavorite(false, title("siteA-film", "movie", 1));
  await store.addHistory(title("siteA-show-1x2||1x2", "episode", 1));
  await store.toggleFavorite(false, title("tmdb-movie-3", "movie", 3));
  const { titleIds } = find("catalogueSearchService");
  const idsOfSite = async (...items: ItemBox[]) => (await titleIds.ofSite(items)).map(({ id }) => id);
  const film = title("siteB-film", "movie", 1);
  const [known, torrent] = [title("siteB-known", "movie", 3), title("siteB-known-hd", "movie", 3)];
  // The site's film 3 takes the id of the favourite, tmdb-movie-3. A second entry for the same
  // film keeps its own id, so the two don't collide. Film 1 is a favourite under another site's
  // id, and siteB-film stays as it is.
  expect(await idsOfSite(film, known, torrent)).toEqual(["siteB-film", "tmdb-movie-3", "siteB-known-hd"]);

  const controller = new PersonDetailsController({ item: Item.make({ id: 1, type: "movie" }), cast: credit });
  await vi.waitFor(() => expect(controller.loadingTitles.value).toBe(false));
  // In the person's list the viewer's ids win: film 1 becomes siteA-film, and show 1 becomes
  // siteA-show, found through an episode in the history. Nobody knew show 2, so it keeps its tmdb
  // id.
  expect(controller.knownTitles.value.map(({ id }) => id)).toEqual(["siteA-film", "siteA-show", "tmdb-tv-2"]);
  const episode = title("siteB-show-1x2", "episode", 2);
  // Show 2 is now known from the person's list, so the site's series takes that id, and its
  // episode takes the same id with 1x2 at the end.
  expect(await idsOfSite(title("siteB-show", "tv", 2), episode)).toEqual(["tmdb-tv-2", "tmdb-tv-2-1x2"]);
  controller.dispose();
});

// Each row changes the credit and the details above; null stands for details that haven't arrived.
test.each<[what: string, cast: Partial<Cast>, person: Partial<People> | null, facts: Record<string, string>]>([
  ["while the person loads", {}, null, { Role: "Captain", Popularity: "12.3" }],
  [
    "the day before a birthday",
    { character: " ", job: "Director" },
    {},
    {
      Job: "Director",
      "Place of birth": "Oslo",
      Born: "15/06/1960 (59 years old)",
      Gender: "Female",
      "Zodiac sign": "Gemini",
    },
  ],
  [
    "a person who died",
    { character: null, knownForDepartment: "unknown" },
    { knownForDepartment: "VISUAL effects", birthday: "1950-01-19", deathday: "2000-01-18", gender: 0 },
    {
      Job: "Visual effects",
      Born: "19/01/1950",
      Died: "18/01/2000 (at 49 years old, 20 years ago)",
      "Zodiac sign": "Capricorn",
    },
  ],
  ["dates that are none", {}, { birthday: "soon", deathday: "2000-01-18" }, { Died: "18/01/2000" }],
])("Facts: %s", (_, cast, details, expected) => {
  // Months count from 0, so this is 14 June 2020. Someone born on 15 June 1960 is still 59 that
  // day, and a death on 18 January 2000 lies 20 years back, one day short of a 50th birthday.
  const facts = personFacts({ ...credit, ...cast }, details && { ...person, ...details }, new Date(2020, 5, 14));
  const shown = Object.fromEntries(facts.map(({ label, value }) => [label, value]));
  expect(shown).toMatchObject(expected);
  // The match above ignores extra facts, so a birth date that should be left out needs a check of
  // its own.
  if (expected.Born === undefined) expect(shown).not.toHaveProperty("Born");
});
