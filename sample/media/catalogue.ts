import { faults } from "./faults.ts";
import { adaptiveSeconds, type FilmName, films } from "./films.ts";
import { type Language, languageNames } from "./subtitles.ts";

export type MediaClip = {
  id: string;
  /** Below the address of the server. */
  path: string;
  kind: "mp4" | "mkv" | "hls" | "dash" | "torrent" | "fault";
  /** 0 for a live stream. */
  durationSeconds: number;
  title: string;
  /** What a player must send to get it. */
  headers?: Record<string, string>;
  /** Languages of the sound. */
  languages?: Language[];
  /** Subtitle files beside the film. */
  subtitles?: { path: string; label: string; language: Language }[];
};

const both: Language[] = ["es", "en"];

/** The only page from which the guarded stream may be played. */
export const guardedReferer = "https://cine.lumora.example/";

const subtitlesOf = (name: FilmName) =>
  both.map((language) => ({
    path: `/media/subtitles/${name}.${language}.${language === "es" ? "srt" : "vtt"}`,
    label: languageNames[language],
    language,
  }));

const filmNames = Object.keys(films) as FilmName[];

export const mediaCatalogue: MediaClip[] = [
  ...filmNames.map((name): MediaClip => {
    const { title, seconds } = films[name];
    return {
      id: name,
      path: `/media/films/${name}.mp4`,
      kind: "mp4",
      durationSeconds: seconds,
      title,
      languages: ["es"],
      subtitles: subtitlesOf(name),
    };
  }),
  ...(["bahia", "viaje"] as const).map((name): MediaClip => {
    const { title, seconds } = films[name];
    const path = `/media/films/${name}.mkv`;
    return { id: `${name}-mkv`, path, kind: "mkv", durationSeconds: seconds, title, languages: both };
  }),
  {
    id: "orbita-hevc",
    path: "/media/films/orbita-hevc.mkv",
    kind: "mkv",
    durationSeconds: 60,
    title: "Órbita (HEVC, E-AC-3)",
    languages: both,
  },
  ...(
    [
      ["hls", "adaptive/master.m3u8", "HLS"],
      ["hls-guarded", "guarded/master.m3u8", "HLS, only from its own page"],
      ["hls-encrypted", "encrypted/master.m3u8", "HLS, encrypted"],
      ["hls-live", "live/master.m3u8", "HLS, live"],
      ["dash", "adaptive/manifest.mpd", "DASH"],
    ] as const
  ).map(([id, path, title]): MediaClip => {
    const durationSeconds = id === "hls-live" ? 0 : adaptiveSeconds;
    const kind = id === "dash" ? "dash" : "hls";
    const headers = id === "hls-guarded" ? { headers: { Referer: guardedReferer } } : {};
    return { id, path: `/media/${path}`, kind, durationSeconds, title, languages: both, ...headers };
  }),
  {
    id: "torrent",
    path: "/media/torrent/paisajes.torrent",
    kind: "torrent",
    durationSeconds: films.bahia.seconds,
    title: "Paisajes",
  },
  ...Object.entries(faults).map(
    ([name, { title }]): MediaClip => ({
      id: `fault-${name}`,
      path: `/media/faults/${name}.mp4`,
      kind: "fault",
      durationSeconds: films.sierra.seconds,
      title,
    }),
  ),
];
