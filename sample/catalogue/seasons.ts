/*
 * Works out the seasons and episodes of a series from its compact record, anew on each call. A
 * season's entry there is either a list of titles or just a count, and its start a date, a number
 * of weeks or missing. The start is settled first and the air dates follow from it, while the
 * wording, length and votes of an episode come from a generator seeded with its place in the
 * series. Related calls should get the same `now`, since seasons given in weeks move with it.
 */
import { composedTitle } from "./episode_titles.ts";
import { type Text, textOf } from "./names.ts";
import { randomFrom } from "./random.ts";
import type { Series } from "./titles.ts";

export type Episode = {
  id: number;
  season: number;
  number: number;
  title: Text;
  overview: Text;
  aired: string;
  minutes: number;
  votes: { average: number; count: number };
};
export type SeasonOf = { number: number; id: number; name: Text; overview: Text; starts: string; episodeCount: number };

const dayMs = 86_400_000;
const dateText = (ms: number) => new Date(ms).toISOString().slice(0, 10);

function startOfSeason(series: Series, season: number, now: number): number {
  // Seasons count from 1, the list from 0. A number means weeks from the latest Thursday at 00:00
  // UTC, as the epoch was a Thursday: -2 is two weeks before it.
  const start = series.data.starts[season - 1];
  // A season given in weeks is on the air whenever somebody looks.
  if (typeof start === "number") return now - (now % (7 * dayMs)) + start * 7 * dayMs;
  if (start) return Date.parse(start);
  // A series with one date for all its seasons opens each of them a year later.
  const first = new Date(series.data.starts[0]!);
  // With a first date of 2015-03-10, season 3 opens on 2017-03-10.
  return Date.UTC(first.getUTCFullYear() + season - 1, first.getUTCMonth(), first.getUTCDate());
}

export function episodeCountOf(series: Series, season: number): number {
  const titles = series.data.seasons[season - 1];
  return titles === undefined ? 0 : typeof titles === "number" ? titles : titles.length;
}

export function seasonOf(series: Series, season: number, now = Date.now()): SeasonOf {
  const starts = dateText(startOfSeason(series, season, now));
  const year = starts.slice(0, 4);
  return {
    number: season,
    id: series.id * 1000 + season,
    name: { es: `Temporada ${season}`, en: `Season ${season}` },
    overview:
      season === 1
        ? series.overview
        : {
            es: `${series.title.es} regresa en ${year} con ${episodeCountOf(series, season)} episodios.`,
            en: `${series.title.en} returns in ${year} with ${episodeCountOf(series, season)} episodes.`,
          },
    starts,
    episodeCount: episodeCountOf(series, season),
  };
}

const joints = [
  "Mientras tanto | Meanwhile",
  "A la vez | At the same time",
  "Esa misma noche | That same night",
] as const;

const capital = (text: string) => text[0]!.toUpperCase() + text.slice(1);

export function episodesOf(series: Series, season: number, now = Date.now()): Episode[] {
  const titles = series.data.seasons[season - 1];
  if (titles === undefined) return [];
  const start = startOfSeason(series, season, now);
  let before = 0;
  // Counts the episodes of earlier seasons, so that threads and composed titles run on across a
  // season's border instead of starting again.
  for (let earlier = 1; earlier < season; earlier++) before += episodeCountOf(series, earlier);
  const threads = series.data.threads.map(textOf);
  return Array.from({ length: episodeCountOf(series, season) }, (_, index) => {
    const random = randomFrom(`${series.key} ${season} ${index}`);
    const one = (before + index) % threads.length;
    // The offset starts at 1 and stays below the number of threads, so the two halves differ: with
    // 5 threads and `one` at 3, draws of 0 and 3 give 4 and 2. Needs at least two threads.
    const other = (one + 1 + random.integer(0, threads.length - 2)) % threads.length;
    const joint = textOf(random.pick(joints));
    const overviewIn = (language: "es" | "en") =>
      `${capital(threads[one]![language])}. ${joint[language]}, ${threads[other]![language]}.`;
    // Series 5051, season 2, first episode gives 505102001; ids stay distinct up to 99 seasons of
    // 999 episodes.
    return {
      id: series.id * 100_000 + season * 1000 + index + 1,
      season,
      number: index + 1,
      title: typeof titles === "number" ? composedTitle(series.id * 17 + before + index) : textOf(titles[index]!),
      overview: { es: overviewIn("es"), en: overviewIn("en") },
      aired: dateText(start + index * series.data.rhythm * dayMs),
      minutes: Math.max(8, series.minutes + random.integer(-3, 4)),
      votes: { average: random.integer(66, 92) / 10, count: random.integer(12, 640) },
    };
  });
}

/** The episodes on both sides of today. */
export function airingOf(series: Series, now = Date.now()): { last: Episode | null; next: Episode | null } {
  const today = dateText(now);
  for (let season = series.seasonCount; season >= 1; season--) {
    const episodes = episodesOf(series, season, now);
    const aired = episodes.filter((episode) => episode.aired <= today);
    // Episodes stand in order of their air dates, so the aired ones are the beginning of the list
    // and the next has the index `aired.length`.
    if (aired.length > 0) return { last: aired.at(-1)!, next: episodes[aired.length] ?? null };
  }
  return { last: null, next: null };
}
