import type { Language } from "../../catalogue/names.ts";
import { titles } from "../../catalogue/titles.ts";
import { adaptiveSeconds, qualities } from "../adaptive_lists.ts";
import { type Edition, sceneFor, splitEdition } from "../edition.ts";
import { type FilmName, films } from "../films.ts";
import { cuesOf } from "../subtitles.ts";
import { pictureCaptions, textCaptions } from "./captions.ts";
import { type CaptionTrack, type Pictures, writeFilm } from "./film.ts";
import { type Size, sizeOf } from "./frame_look.ts";
import { opening } from "./opening.ts";
import { clockStrips, collect, filmOf, type Reel } from "./reel.ts";
import { makeSceneReel } from "./scene_reel.ts";
import type { SceneName } from "./scenes/index.ts";
import { writeSoundSegments, writeVideoSegments } from "./segments.ts";
import { bothLanguages, soundOf } from "./sounds.ts";
import { storedPictures } from "./stored_pictures.ts";
import type { VideoCodec } from "./video.ts";

export type Kitchen = {
  /** Waits until another file of the media folder is there, and makes it when nobody has. */
  need(path: string): Promise<void>;
  /** Called often during long work: lets others have their turn. */
  pause(): Promise<void>;
};

/** Writes a file or a folder to the path it is given. Paths are below the media folder, which is the working folder. */
export type Recipe = (target: string, kitchen: Kitchen) => Promise<void>;

type Wanted = { edition: Edition | null; scenes: SceneName[]; seconds: number; size: Size; codec?: VideoCodec };

const reels = new Map<string, Promise<Reel>>();
const reelPath = (scene: SceneName, { width, height }: Size, codec: VideoCodec) =>
  `reels/${scene}-${width}x${height}-${codec}.nut`;

async function reelsOf({ scenes, size, codec = "h264" }: Wanted, kitchen: Kitchen): Promise<Reel[]> {
  const found: Reel[] = [];
  for (const scene of scenes) {
    const path = reelPath(scene, size, codec);
    await kitchen.need(path);
    const reel = reels.get(path) ?? collect(storedPictures(path));
    reels.set(path, reel);
    found.push(await reel);
  }
  return found;
}

const clocks = new Map<string, { seconds: number; strips: Promise<Buffer[]> }>();

function clockOf({ size, seconds, codec = "h264" }: Wanted): Promise<Buffer[]> {
  const key = `${size.height} ${codec}`;
  const known = clocks.get(key);
  if (known && known.seconds >= seconds) return known.strips;
  const strips = clockStrips(size, seconds, codec);
  clocks.set(key, { seconds, strips });
  return strips;
}

/** A title's film begins with its opening; the others show the running time. */
async function picturesOf(wanted: Wanted, kitchen: Kitchen): Promise<Pictures> {
  const { edition, size, seconds, codec = "h264" } = wanted;
  const [scenes, first, clock] = await Promise.all([
    reelsOf(wanted, kitchen),
    edition && collect(opening(edition, size, codec)),
    edition ? null : clockOf(wanted),
  ]);
  return filmOf({ seconds, codec, opening: first, scenes, clock });
}

function mp4(edition: Edition | null, name: FilmName): Recipe {
  return async (target, kitchen) => {
    const { scenes, seconds, width, height, tune } = films[name];
    const [sound, pictures] = await Promise.all([
      soundOf("spanish", tune),
      picturesOf({ edition, scenes, seconds, size: sizeOf(width, height) }, kitchen),
    ]);
    const sounds = [{ sound, language: "spa" }];
    await writeFilm(target, "mp4", { pictures, sounds }, kitchen.pause, { movflags: "+faststart" });
  };
}

function captionsOf(edition: Edition | null, seconds: number, write: typeof textCaptions): CaptionTrack[] {
  return (["es", "en"] as const).map((language) => write(language, cuesOf(language, seconds, edition)));
}

/** The film's own pictures with both languages, and captions as text and as pictures. */
function mkv(edition: Edition | null, name: FilmName): Recipe {
  return async (target, kitchen) => {
    const { seconds, tune } = films[name];
    const film = `${edition ? `${edition.name}/` : ""}films/${name}.mp4`;
    await kitchen.need(film);
    const captions = [...captionsOf(edition, seconds, textCaptions), ...captionsOf(edition, seconds, pictureCaptions)];
    const sounds = await bothLanguages(tune);
    await writeFilm(target, "matroska", { pictures: storedPictures(film), sounds, captions }, kitchen.pause);
  };
}

/** What many browsers can't play: HEVC with E-AC-3. */
function hevc(edition: Edition | null, scene: SceneName): Recipe {
  return async (target, kitchen) => {
    const seconds = 60;
    // Somebody waits for a title's.
    const size = edition ? sizeOf(1280, 720) : sizeOf(1920, 1080);
    const pictures = await picturesOf({ edition, scenes: [scene], seconds, size, codec: "hevc" }, kitchen);
    const captions = captionsOf(edition, seconds, textCaptions);
    await writeFilm(target, "matroska", { pictures, sounds: await bothLanguages(0, "eac3"), captions }, kitchen.pause);
  };
}

const qualityOf = (height: string): Size => {
  const { width } = qualities.find((quality) => quality.height === Number(height))!;
  return sizeOf(width, Number(height));
};

/** A title has only the segments of its opening; what follows is the stream of a scene. */
function adaptiveVideo(edition: Edition | null, height: string): Recipe {
  return async (target, kitchen) => {
    const size = qualityOf(height);
    const wanted: Wanted = { edition, scenes: ["bahia", "sierra"], seconds: adaptiveSeconds, size };
    const pictures = edition ? opening(edition, size, "h264") : await picturesOf(wanted, kitchen);
    await writeVideoSegments(target, pictures, kitchen.pause);
  };
}

/** The stream of a scene, without beginning or running time. */
function sceneVideo(scene: SceneName, height: string): Recipe {
  return async (target, kitchen) => {
    const wanted: Wanted = { edition: null, scenes: [scene], seconds: adaptiveSeconds, size: qualityOf(height) };
    const scenes = await reelsOf(wanted, kitchen);
    const pictures = filmOf({ seconds: adaptiveSeconds, codec: "h264", scenes, opening: null, clock: null });
    await writeVideoSegments(target, pictures, kitchen.pause);
  };
}

const adaptiveSound = (language: Language): Recipe => {
  return async (target) => writeSoundSegments(target, await soundOf(language === "es" ? "spanish" : "english", 2));
};

type Maker = (edition: Edition | null, ...parts: string[]) => Recipe;

const makers: [pattern: RegExp, maker: Maker][] = [
  [/^films\/(\w+)\.mp4$/, (edition, name) => mp4(edition, name as FilmName)],
  [/^films\/(\w+)\.mkv$/, (edition, name) => mkv(edition, name as FilmName)],
  [/^films\/(\w+)-hevc\.mkv$/, (edition, scene) => hevc(edition, scene as SceneName)],
  [/^adaptive\/video-(\d+)$/, (edition, height) => adaptiveVideo(edition, height!)],
  [/^adaptive\/audio-(es|en)$/, (_, language) => adaptiveSound(language as Language)],
  [/^streams\/(\w+)\/video-(\d+)$/, (_, scene, height) => sceneVideo(scene as SceneName, height!)],
  [
    /^reels\/(\w+)-(\d+)x(\d+)-(h264|hevc)\.nut$/,
    (_, scene, width, height, codec) => {
      const size = sizeOf(Number(width), Number(height));
      return (target, { pause }) => makeSceneReel(target, scene as SceneName, size, codec as VideoCodec, pause);
    },
  ],
];

/** How a file or folder of the media folder is made; null when it holds nothing of this name. */
export function recipeFor(path: string): Recipe | null {
  const { edition, rest } = splitEdition(path);
  for (const [pattern, maker] of makers) {
    const found = pattern.exec(rest);
    if (found) return maker(edition, ...found.slice(1));
  }
  return null;
}

const { width, height } = films.sierra;
const byPopularity = titles.toSorted((a, b) => b.popularity - a.popularity);

/** What is made before anybody asks: what the titles' films are put together from, the most wanted first. */
export const madeAhead = [
  "adaptive/audio-es",
  ...[...new Set(byPopularity.map(sceneFor))].map((scene) => reelPath(scene, sizeOf(width, height), "h264")),
];
