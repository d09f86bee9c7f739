/*
 * Maps scene names to the functions that paint them as markup. The Record type demands an entry
 * for each SceneName and rejects unknown ones, so a new scene has to be added to both.
 */
import type { Canvas, SceneName } from "../design.ts";
import { botanic, cranes, dunes, forest, house, papercut, ridges } from "./land.ts";
import { contours, cups, deco, hive, orbit, profile, shapes, stairs, track, vinyl } from "./pattern.ts";
import { city, curtain, road, street, window } from "./town.ts";
import { bridge, deep, flight, lighthouse, sea, sunken } from "./water.ts";

export const scenes: Record<SceneName, (c: Canvas) => string> = {
  botanic,
  bridge,
  city,
  contours,
  cranes,
  cups,
  curtain,
  deco,
  deep,
  dunes,
  flight,
  forest,
  hive,
  house,
  lighthouse,
  orbit,
  papercut,
  profile,
  ridges,
  road,
  sea,
  shapes,
  stairs,
  street,
  sunken,
  track,
  vinyl,
  window,
};
