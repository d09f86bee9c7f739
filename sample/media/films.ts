/*
 * Holds the sample films as plain data, with the scenes, tune, length and picture size of each.
 * `satisfies` checks the entries against `Film` and still keeps their literal keys, from which
 * `FilmName` is made.
 */
import type { SceneName } from "./maker/scenes/index.ts";

/**
 * `seconds` divided by the number of scenes must give a multiple of ten: 650 over five scenes is
 * 130 each, 3600 over nine is 400.
 */
export type Film = { title: string; scenes: SceneName[]; seconds: number; width: number; height: number; tune: number };

const size = { width: 960, height: 540 };
/**
 * Spread into the films of one scene, whose share is then the whole 100 seconds.
 */
const short = { seconds: 100, ...size };

/** The sample's films by name, the most wanted first. Each scene's share is a whole number of ten seconds. */
export const films = {
  sierra: { title: "Alba en la sierra", scenes: ["sierra"], tune: 0, ...short },
  bahia: { title: "La bahía", scenes: ["bahia"], tune: 1, ...short },
  aurora: { title: "Aurora", scenes: ["aurora"], tune: 2, ...short },
  viaje: {
    title: "El viaje",
    scenes: ["sierra", "desierto", "pradera", "bahia", "aurora"],
    tune: 1,
    seconds: 650,
    ...size,
  },
  desierto: { title: "Globos sobre las dunas", scenes: ["desierto"], tune: 1, ...short },
  orbita: { title: "Órbita", scenes: ["orbita"], tune: 0, ...short },
  ciudad: { title: "Último tren", scenes: ["ciudad"], tune: 2, ...short },
  arrecife: { title: "El arrecife", scenes: ["arrecife"], tune: 1, ...short },
  pradera: { title: "Molinos", scenes: ["pradera"], tune: 2, ...short },
  ritmo: { title: "Ritmo de papel", scenes: ["ritmo"], tune: 0, ...short },
  nocturno: { title: "Nocturno", scenes: ["ciudad", "bahia", "aurora", "orbita"], tune: 0, seconds: 720, ...size },
  mundos: {
    title: "Mundos",
    scenes: ["arrecife", "desierto", "orbita", "pradera", "ritmo"],
    tune: 2,
    seconds: 900,
    ...size,
  },
  hora: {
    title: "Una hora",
    scenes: ["sierra", "pradera", "desierto", "ciudad", "bahia", "aurora", "orbita", "arrecife", "ritmo"],
    tune: 1,
    seconds: 3600,
    width: 426,
    height: 240,
  },
} satisfies Record<string, Film>;

/**
 * Follows the table by itself; annotating `films` as a Record would widen this to any string.
 */
export type FilmName = keyof typeof films;
