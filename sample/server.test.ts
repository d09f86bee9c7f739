/*
 * Starts one sample world on a free port with a temporary data folder and checks, mostly through
 * real HTTP requests, what its services answer. All tests share that world, which exists only once
 * beforeAll has run, so the helpers read it when they are called and not when they are defined.
 * Several tests follow one service's answer to another, as the application would: from a signed
 * document to the script, or from a title's ids to its page.
 */
import { mkdtemp, rm, stat } from "node:fs/promises";
import { tmpdir } from "node:os";
import { join } from "node:path";
import sharp from "sharp";
import { afterAll, beforeAll, describe, expect, it } from "vitest";
import { ratingOnPage } from "../host/core/titles/page_rating.ts";
import { verifySignedDocument } from "../host/web/signed_document.ts";
import { titles } from "./catalogue/titles.ts";
import { type SampleWorld, startSampleWorld } from "./server.ts";

let dataDir: string;
let world: SampleWorld;

beforeAll(async () => {
  dataDir = await mkdtemp(join(tmpdir(), "sample-world-"));
  // Films aren't made ahead, so the tests don't pay for media that none of them asks for.
  world = await startSampleWorld({ port: 0, dataDir, makeMediaAhead: false });
});
afterAll(async () => {
  // The world is closed first, so that nothing is still serving from the folder when it is
  // removed.
  await world.close();
  await rm(dataDir, { recursive: true });
});

const get = (path: string) => fetch(new URL(path, world.url));
/**
 * Adds the key behind whatever query is there: "movie/5001?language=es-ES" gets "&api_key=sample",
 * while plain "movie/5001" gets "?api_key=sample".
 */
const data = async (path: string) => (await get(`/3/${path}${path.includes("?") ? "&" : "?"}api_key=sample`)).json();
const sha256 = async (body: ArrayBuffer) => Buffer.from(await crypto.subtle.digest("SHA-256", body)).toString("hex");

describe("signed documents", () => {
  it("name the script by its digest", async () => {
    const { engineUrl, enginePublicKey, updatePublicKey } = world.settings;
    const document = await (await fetch(engineUrl)).text();
    const payload = JSON.parse(verifySignedDocument(document, enginePublicKey));
    expect(payload).toMatchObject({ channel: "stable", contract: { min: 1, max: 2 ** 31 - 1 } });
    expect(payload.scriptId).toMatch(/^\d+$/);
    expect(payload.sha256).toBe(await sha256(await (await fetch(payload.url)).arrayBuffer()));
    // The two keys must not be interchangeable: a document signed for the engine has to fail
    // against the update key.
    expect(() => verifySignedDocument(document, updatePublicKey)).toThrow();
  });

  it.skipIf(process.platform === "win32")("are signed with a key that only its owner reads", async () => {
    // The mask drops the file type bits, so a regular file's 0o100600 compares as 0o600. Windows
    // has no such permission bits, hence the skip.
    expect((await stat(join(dataDir, "keys", "engine.pem"))).mode & 0o777).toBe(0o600);
  });

  it("offer an update only when asked to, with its real package", async () => {
    // Verifies the signature on each call, so every expectation below also proves that the entry
    // was signed with the update key. An empty offer leaves the choice to the world's own default.
    const entry = async (offer: string) =>
      JSON.parse(
        verifySignedDocument(
          await (await fetch(`${world.settings.updateUrl}?channel=lite${offer}`)).text(),
          world.settings.updatePublicKey,
        ),
      );
    expect(await entry("")).toMatchObject({ versionCode: 1, minVersionCode: 1 });
    expect(await entry("&offer=optional")).toMatchObject({ versionCode: 900_000, minVersionCode: 1 });
    const forced = await entry("&offer=forced");
    // What makes an update forced is that the oldest version still allowed equals the one on
    // offer; with an optional one the minimum stays at 1.
    expect(forced.minVersionCode).toBe(forced.versionCode);
    const body = await (await fetch(forced.apks.universal.url)).arrayBuffer();
    expect([body.byteLength, await sha256(body)]).toEqual([forced.apks.universal.size, forced.apks.universal.sha256]);
  });
});

describe("title data", () => {
  it("gives details in the language asked for, with what is appended", async () => {
    // "nothing" is no known part. It has to be left out silently and must not spoil the parts that
    // are known.
    const film = await data("movie/5001?language=es-ES&append_to_response=credits,videos,release_dates,images,nothing");
    expect(film).toMatchObject({
      id: 5001,
      title: "La cartógrafa de Sal",
      belongs_to_collection: { id: 801 },
      genres: [{ id: 12, name: "Aventura" }, { id: 14 }, { id: 10751 }],
      credits: { cast: expect.arrayContaining([expect.objectContaining({ character: "Oriana Vell" })]) },
    });
    expect(film.nothing).toBeUndefined();
    expect(film.release_dates.results.length).toBeGreaterThan(3);
    expect((await data("movie/5001")).title).toBe("The Mapmaker of Salt");
  });

  it("tells a film and a series of the same id apart", async () => {
    expect((await data("movie/5051")).title).toBeDefined();
    expect(await data("tv/5051")).toMatchObject({
      name: "Lighthouse 12",
      number_of_seasons: 2,
      number_of_episodes: 16,
    });
    expect((await data("tv/5051/season/2")).episodes).toHaveLength(8);
  });

  it("always has a series on the air", async () => {
    const { last_episode_to_air: last, next_episode_to_air: next, status } = await data("tv/5062");
    const today = new Date().toISOString().slice(0, 10);
    // Dates in the form YYYY-MM-DD sort as text in the order of time, so plain comparison is
    // enough. Today counts as already aired, and the next episode has to be later than today.
    expect([status, last.air_date <= today, next.air_date > today]).toEqual(["Returning Series", true, true]);
  });

  it("gives people their own titles", async () => {
    const person = await data("person/301?language=en&append_to_response=combined_credits,images");
    expect(person).toMatchObject({ name: "Inés Valdemar", place_of_birth: "Cádiz, Spain" });
    expect(person.images.profiles.length).toBeGreaterThan(1);
    // Goes there and back: the first title in the person's credits must list that person in its
    // own cast.
    const [own] = person.combined_credits.cast;
    const { cast } = await data(`${own.media_type}/${own.id}/credits`);
    expect(cast.map((credit: { id: number }) => credit.id)).toContain(301);
  });

  // "constructor" is a name that plain objects inherit, so a careless lookup would find something
  // under it. The last row names a title that exists but sends no key, so the refusal has to come
  // from the key alone.
  it.each([
    ["/3/movie/1?api_key=x", 404, 34],
    ["/3/tv/constructor?api_key=x", 404, 34],
    ["/3/movie/5001", 401, 7],
  ])("refuses %s with %i", async (path, status, code) => {
    const answer = await get(path);
    expect([answer.status, (await answer.json()).status_code]).toEqual([status, code]);
  });
});

describe("pages of titles", () => {
  const page = async (url: string, language: string) =>
    (await fetch(url, { headers: { "accept-language": language } })).text();

  it.each([
    ["movie/5001", "es-ES,es", "La cartógrafa de Sal", "Reparto"],
    ["tv/5051", "en-GB", "Lighthouse 12", "Cast"],
  ])("%s for a browser in %s", async (path, language, ...texts) => {
    const html = await page(`${world.settings.tmdbSiteUrl}/${path}`, language);
    // Text followed by "</h" has to end a heading, so the same words in a paragraph or an
    // attribute don't count.
    for (const text of texts) expect(html).toContain(`>${text}</h`);
  });

  it("are found by a title's ids, and say its rating", async () => {
    const { wikidataUrl, filmaffinityUrl } = world.settings;
    const { wikidata_id: entity } = await data("tv/5051/external_ids");
    const facts = await fetch(`${wikidataUrl}/w/api.php?action=wbgetclaims&entity=${entity}&property=P480`);
    // The claim's value is the number in the review site's address, so the page is reached only if
    // both services agree on it.
    const number = (await facts.json()).claims.P480[0].mainsnak.datavalue.value;
    const html = await page(`${filmaffinityUrl}/es/film${number}.html`, "es");
    expect(html).toContain("Faro 12");
    expect(ratingOnPage(html)).toEqual({ score: expect.any(Number), votes: expect.any(Number) });
  });

  it("are found by a film's id in the archive", async () => {
    const { imdb_id: id } = await data("movie/5001/external_ids");
    expect(await page(`${world.settings.imdbUrl}/title/${id}/`, "es")).toContain("La cartógrafa de Sal");
  });

  it("are where a title's address on a site leads a browser", async () => {
    // fetch follows redirects by itself, so answer.url is the address where the browser ends up
    // and not the one asked for.
    const answer = await fetch(`${world.url}/sites/Lumora1/titles/vertex`, { headers: { accept: "text/html" } });
    expect([answer.status, new URL(answer.url).pathname]).toEqual([200, "/titles/movie/5042"]);
  });
});

describe("translation", () => {
  const ask = (lines: string[], language: string) => {
    const query = `client=gtx&sl=auto&tl=${language}&dt=t&q=${encodeURIComponent(lines.join("\n"))}`;
    return fetch(`${world.settings.translationUrl}/translate_a/single?${query}`);
  };
  /** Reads the answer as the application does. */
  const translate = async (lines: string[], language: string): Promise<string[]> => {
    // Line breaks travel inside the segments, and a segment needn't be a line: "a\n" and "b" are
    // joined to "a\nb" and split into "a" and "b".
    const [segments] = await (await ask(lines, language)).json();
    return segments
      .map(([text]: [string]) => text)
      .join("")
      .split("\n");
  };
  // Takes what stands below each time line. Blocks without an arrow, such as a file's header, give
  // nothing, and slice(1) drops the end time that follows the arrow.
  const linesOf = async (path: string) =>
    (await (await get(`/media/film-5001-es/subtitles/${path}`)).text())
      .split(/\n{2,}/)
      .flatMap((block) => block.split("-->")[1]?.split("\n").slice(1) ?? [])
      .filter(Boolean);

  it("turns the films' own subtitles into those of the other language", async () => {
    const [spanish, english] = await Promise.all([linesOf("bahia.es.srt"), linesOf("bahia.en.vtt")]);
    // Without this, two empty lists would count as a perfect translation of each other.
    expect(spanish.length).toBeGreaterThan(10);
    expect([await translate(spanish, "en"), await translate(english, "es")]).toEqual([english, spanish]);
  });

  // Markup and the dash of a speaker have to survive, and a line that is already in the language
  // asked for comes back unchanged.
  it.each([
    [
      "en",
      "- <i>El hombre abre la puerta.</i> ¿Oyes el viento?",
      "- <i>The man opens the door.</i> Can you hear the wind?",
    ],
    ["es", "Where is my brother, Oriana?", "¿Dónde es mi hermano, Oriana?"],
    ["es", "La luz llega despacio.", "La luz llega despacio."],
  ])("into %s: %s", async (language, line, expected) => {
    expect(await translate([line], language)).toEqual([expected]);
  });

  it("refuses a language that it doesn't know", async () => {
    expect((await ask(["Hola"], "fr")).status).toBe(400);
  });
});

describe("pictures", () => {
  // A size with only a width keeps the picture's shape: 342 × 3 / 2 is 513, and 300 × 9 / 16 is
  // 168.75, rounded to 169. A size with both numbers gives exactly those.
  it.each([
    ["w342/film-5001-poster-es.jpg", 342, 513],
    ["w300/series-5051-still-1-3.jpg", 300, 169],
    ["w220_and_h330_face/person-301-1.jpg", 220, 330],
    ["w440_and_h440_face/person-301-2.jpg", 440, 440],
  ])("draws %s", async (path, width, height) => {
    // Asks twice for the same picture, since the second answer may come by another way than the
    // first and has to be just as good.
    for (const _ of ["drawn", "kept"]) {
      const picture = Buffer.from(await (await get(`/t/p/${path}`)).arrayBuffer());
      expect(await sharp(picture).metadata()).toMatchObject({ format: "jpeg", width, height });
    }
  });

  it("draws titles as logos on nothing", async () => {
    const { channels } = await sharp(
      Buffer.from(await (await get("/t/p/w500/film-5001-logo-es.png")).arrayBuffer()),
    ).stats();
    // The fourth channel is opacity: 0 means that some pixel is fully clear, 255 that some pixel
    // is fully covered.
    expect(channels[3]!.min).toBe(0);
    expect(channels[3]!.max).toBe(255);
  });

  // An unknown title, a width that isn't offered, and a path that tries to climb to the key file.
  // Its slashes are written as %2f because URL would resolve plain ".." steps before the request
  // is sent.
  it.each([
    "/t/p/w500/film-1-poster-es.jpg",
    "/t/p/w99999/film-5001-poster-es.jpg",
    "/t/p/w500/..%2f..%2fkeys%2fengine.pem",
  ])("has no %s", async (path) => {
    expect((await get(path)).status).toBe(404);
  });
});

it("has no two titles of one name", () => {
  // The inner set lets one title have the same name in both languages; only a name shared by two
  // titles makes the lengths differ.
  const names = titles.flatMap((title) => [...new Set([title.title.es, title.title.en])]);
  expect(names).toHaveLength(new Set(names).size);
});
