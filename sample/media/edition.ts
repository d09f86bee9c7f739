import { lookOf } from "../art/compositions.ts";
import type { SceneName as ArtScene } from "../art/design.ts";
import type { Language } from "../catalogue/names.ts";
import { type Title, titleByKey } from "../catalogue/titles.ts";
import type { SceneName } from "./maker/scenes/index.ts";

/**
 * The media as one title has them: its films begin with its own artwork and its name, go on with pictures that suit it,
 * and show no running time. All of it stands under "/media/<name>/".
 */
export type Edition = { name: string; title: Title; language: Language };

/** How long a title's artwork shows: two segments of a stream. */
export const openingSeconds = 8;

export function editionOf(title: Title, language: Language): Edition {
  return { name: `${title.key}-${language}`, title, language };
}

/** The edition that a text begins with, such as "film-5001-es/films/sierra.mp4", and what follows it. */
export function splitEdition(text: string): { edition: Edition | null; rest: string } {
  const [whole = "", key = "", language] = /^((?:film|series)-\d+)-(es|en)[/-]/.exec(text) ?? [];
  const title = titleByKey.get(key);
  const edition = title ? editionOf(title, language as Language) : null;
  return { edition, rest: edition ? text.slice(whole.length) : text };
}

const suitable: Record<ArtScene, SceneName> = {
  botanic: "pradera",
  bridge: "sierra",
  city: "ciudad",
  contours: "aurora",
  cranes: "pradera",
  cups: "ciudad",
  curtain: "ritmo",
  deco: "ciudad",
  deep: "arrecife",
  dunes: "desierto",
  flight: "orbita",
  forest: "aurora",
  hive: "pradera",
  house: "sierra",
  lighthouse: "bahia",
  orbit: "orbita",
  papercut: "ritmo",
  profile: "ciudad",
  ridges: "sierra",
  road: "desierto",
  sea: "bahia",
  shapes: "ritmo",
  stairs: "ciudad",
  street: "ciudad",
  sunken: "arrecife",
  track: "ritmo",
  vinyl: "ritmo",
  window: "ciudad",
};

/** What a title's film shows behind its opening. */
export const sceneFor = (title: Title): SceneName => suitable[lookOf(title).scene];
