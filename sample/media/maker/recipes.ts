import { type FilmName, films } from "../films.ts";
import { makeAdaptive } from "./adaptive.ts";
import { pictureCaptions, textCaptions } from "./captions.ts";
import { type Pictures, type SoundTrack, writeFilm } from "./film.ts";
import { type Size, sizeOf } from "./frame_look.ts";
import { makeSound, type Sound, type SoundCodec, type Voice } from "./music.ts";
import { Reels } from "./reel.ts";
import { makeSceneLoop } from "./scene_loop.ts";
import { type SceneName, sceneNames } from "./scenes/index.ts";
import { storedPictures } from "./stored_pictures.ts";

export type Kitchen = {
  /** Waits until another file of the media folder is there, and makes it when nobody has. */
  need(path: string): Promise<void>;
  /** Called often during long work: lets others have their turn. */
  pause(): Promise<void>;
};

/** Writes a file or a folder to the path it is given. Paths are below the media folder, which is the working folder. */
export type Recipe = (target: string, kitchen: Kitchen) => Promise<void>;

const sounds = new Map<string, Promise<Sound>>();

function soundOf(voice: Voice, tune: number, codec: SoundCodec = "aac"): Promise<Sound> {
  const key = `${voice} ${tune} ${codec}`;
  const known = sounds.get(key) ?? makeSound(voice, tune, codec);
  sounds.set(key, known);
  return known;
}

export async function bothLanguages(tune: number, codec?: SoundCodec): Promise<SoundTrack[]> {
  return [
    { sound: await soundOf("spanish", tune, codec), language: "spa", title: "Español", isDefault: true },
    { sound: await soundOf("english", tune, codec), language: "eng", title: "English" },
  ];
}

const reels = new Reels();

export async function sceneFilm(scenes: SceneName[], seconds: number, size: Size, kitchen: Kitchen): Promise<Pictures> {
  for (const scene of scenes) await kitchen.need(`loops/${scene}.mp4`);
  return reels.film(scenes, seconds, size);
}

function mp4(name: FilmName): Recipe {
  return async (target, kitchen) => {
    const { scenes, seconds, width, height, tune } = films[name];
    const pictures = await sceneFilm(scenes, seconds, sizeOf(width, height), kitchen);
    const sounds = [{ sound: await soundOf("spanish", tune), language: "spa" }];
    await writeFilm(target, "mp4", { pictures, sounds }, kitchen.pause, { movflags: "+faststart" });
  };
}

/** The film's own pictures with both languages, and captions as text and as pictures. */
function mkv(name: FilmName): Recipe {
  return async (target, kitchen) => {
    const { seconds, tune } = films[name];
    await kitchen.need(`films/${name}.mp4`);
    const captions = [
      textCaptions("es", seconds),
      textCaptions("en", seconds),
      pictureCaptions("es", seconds),
      pictureCaptions("en", seconds),
    ];
    const pictures = storedPictures(`films/${name}.mp4`);
    await writeFilm(target, "matroska", { pictures, sounds: await bothLanguages(tune), captions }, kitchen.pause);
  };
}

/** What many browsers can't play: HEVC with E-AC-3. */
const hevc: Recipe = async (target, kitchen) => {
  const seconds = 60;
  await kitchen.need("loops/orbita.mp4");
  const pictures = reels.film(["orbita"], seconds, sizeOf(1920, 1080), "hevc");
  const captions = [textCaptions("es", seconds), textCaptions("en", seconds)];
  await writeFilm(target, "matroska", { pictures, sounds: await bothLanguages(0, "eac3"), captions }, kitchen.pause);
};

const filmNames = Object.keys(films) as FilmName[];

/** Everything that the media folder can hold. */
export const recipes = new Map<string, Recipe>([
  ["adaptive", makeAdaptive],
  ["films/orbita-hevc.mkv", hevc],
  ...filmNames.flatMap((name): [string, Recipe][] => [
    [`films/${name}.mp4`, mp4(name)],
    [`films/${name}.mkv`, mkv(name)],
  ]),
  ...sceneNames().map((scene): [string, Recipe] => [
    `loops/${scene}.mp4`,
    (target, { pause }) => makeSceneLoop(scene, target, pause),
  ]),
]);

/** What is made before anybody asks, the most wanted first. The rest is heavy or rarely wanted. */
export const madeAhead = [
  "films/sierra.mp4",
  "films/bahia.mp4",
  "films/bahia.mkv",
  "adaptive",
  ...filmNames.filter((name) => name !== "hora").map((name) => `films/${name}.mp4`),
  "films/viaje.mkv",
];
