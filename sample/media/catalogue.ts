import type { Language } from "../catalogue/names.ts";
import { adaptiveSeconds } from "./adaptive_lists.ts";
import { type Edition, sceneFor, splitEdition } from "./edition.ts";
import { faults } from "./faults.ts";
import { type FilmName, films } from "./films.ts";
import type { SceneName } from "./maker/scenes/index.ts";
import { languageNames } from "./subtitles.ts";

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

/** What there is of the films: which as MP4, which as Matroska, and the scene of the one in HEVC. */
type Choice = { mp4: FilmName[]; mkv: FilmName[]; hevc: SceneName };

/** `edition`: null for the films that show their running time, which tests read. */
function clipsWith({ mp4, mkv, hevc }: Choice, edition: Edition | null): MediaClip[] {
  const folder = edition ? `/media/${edition.name}` : "/media";
  const subtitlesOf = (name: FilmName) =>
    both.map((language) => ({
      path: `${folder}/subtitles/${name}.${language}.${language === "es" ? "srt" : "vtt"}`,
      label: languageNames[language],
      language,
    }));
  const clip = (id: string, path: string, about: Omit<MediaClip, "id" | "path">): MediaClip => ({
    ...about,
    id: edition ? `${edition.name}-${id}` : id,
    path: `${folder}/${path}`,
    title: edition && about.kind !== "fault" ? edition.title.title[edition.language] : about.title,
  });
  return [
    ...mp4.map((name) => {
      const { title, seconds: durationSeconds } = films[name];
      const subtitles = subtitlesOf(name);
      return clip(name, `films/${name}.mp4`, { kind: "mp4", durationSeconds, title, languages: ["es"], subtitles });
    }),
    ...mkv.map((name) => {
      const { title, seconds: durationSeconds } = films[name];
      return clip(`${name}-mkv`, `films/${name}.mkv`, { kind: "mkv", durationSeconds, title, languages: both });
    }),
    clip(`${hevc}-hevc`, `films/${hevc}-hevc.mkv`, {
      kind: "mkv",
      durationSeconds: 60,
      title: `${films[hevc].title} (HEVC, E-AC-3)`,
      languages: both,
    }),
    ...(
      [
        ["hls", "adaptive/master.m3u8", "HLS"],
        ["hls-guarded", "guarded/master.m3u8", "HLS, only from its own page"],
        ["hls-encrypted", "encrypted/master.m3u8", "HLS, encrypted"],
        ["hls-live", "live/master.m3u8", "HLS, live"],
        ["dash", "adaptive/manifest.mpd", "DASH"],
      ] as const
    ).map(([id, path, title]) => {
      const durationSeconds = id === "hls-live" ? 0 : adaptiveSeconds;
      const kind = id === "dash" ? "dash" : "hls";
      const headers = id === "hls-guarded" ? { headers: { Referer: guardedReferer } } : {};
      return clip(id, path, { kind, durationSeconds, title, languages: both, ...headers });
    }),
    clip("torrent", `torrent/${edition ? "film" : "paisajes"}.torrent`, {
      kind: "torrent",
      durationSeconds: films.bahia.seconds,
      title: "Paisajes",
    }),
    ...Object.entries(faults).map(([name, { title }]) =>
      clip(`fault-${name}`, `faults/${name}.mp4`, { kind: "fault", durationSeconds: films.sierra.seconds, title }),
    ),
  ];
}

/** What tests and benches play. */
export const mediaCatalogue = clipsWith(
  { mp4: Object.keys(films) as FilmName[], mkv: ["bahia", "viaje"], hevc: "orbita" },
  null,
);

/** What a title can be played from. The first of each kind is made quickest. */
export function clipsOf(edition: Edition): MediaClip[] {
  const scene = sceneFor(edition.title);
  return clipsWith({ mp4: [scene, "viaje", "nocturno", "mundos"], mkv: [scene, "viaje"], hevc: scene }, edition);
}

export function clipById(id: string): MediaClip | undefined {
  const { edition } = splitEdition(id);
  return (edition ? clipsOf(edition) : mediaCatalogue).find((clip) => clip.id === id);
}
