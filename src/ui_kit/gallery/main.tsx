import { render } from "preact";
import {
  followAppearance,
  posterCardWidth,
  presetById,
  setDisplayLayout,
  setInputMode,
  setPosterCardWidth,
  startArrowKeys,
} from "../index.ts";
import { colorSchemeByName } from "../theme/library_schemes.ts";
import { Gallery } from "./gallery.tsx";
import { startStandIns } from "./stand_ins.ts";

// The address can set the scene: ?theme=ocean&dark=0&language=en&tv=1&part=grid
const scene = new URLSearchParams(location.search);
/**
 * Presence alone counts, so even tv=0 means a TV.
 */
const isTv = scene.has("tv");
const theme = await startStandIns();
theme.setAppLocale(scene.get("language") ?? "es");
theme.setDarkMode(scene.get("dark") !== "0");
const choice = scene.get("theme") ?? "marquee";
// Presets are tried before library schemes, so a preset wins where both know the name.
theme.restoreChoice(presetById(choice) ?? colorSchemeByName(choice)!);
setPosterCardWidth(isTv ? 150 : posterCardWidth);
setDisplayLayout(isTv);
followAppearance(theme);
startArrowKeys();
if (isTv) setInputMode("keys");
render(<Gallery part={scene.get("part") ?? "controls"} isTv={isTv} />, document.getElementById("app")!);
