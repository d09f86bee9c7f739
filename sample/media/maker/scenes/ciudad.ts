/*
 * Builds the SVG markup of a city at dusk for one phase of the loop. Two rows of buildings are
 * generated once from fixed seeds, and the same lists then give both the outlines and the grid of
 * windows, so the two fit together. Train, beacon and some of the windows follow the phase.
 */
import { fill, glow, px, scatter, stars, sway, vertical } from "./drawing.ts";

/**
 * `top` is a y coordinate, so a smaller value means a taller building.
 */
type Building = { x: number; width: number; top: number };

function street(seed: number, low: number, high: number): Building[] {
  const next = scatter(seed);
  const buildings: Building[] = [];
  for (let x = -10; x < 960; ) {
    const width = 34 + next() * 48;
    // The power pulls heights towards `high`: for the far street, a number of 0.5 gives 210 + 0.38
    // * 130, about 259, instead of 275.
    buildings.push({ x, width, top: high + next() ** 1.4 * (low - high) });
    x += width + (next() > 0.7 ? 6 : 0);
  }
  return buildings;
}

const far = street(4, 340, 210);
const near = street(9, 400, 250);

/**
 * About 62 in 100 panes stay dark, some 33 are steadily lit and 4 or 5 fade in and out. The choice
 * rests on the seed alone, so a pane keeps its kind in every frame. Steady panes share one path;
 * changing ones need their own opacity and so their own element.
 */
function windows(phase: number, buildings: Building[], seed: number, bottom: number): string {
  const next = scatter(seed);
  let steady = "";
  let changing = "";
  for (const { x, width, top } of buildings) {
    for (let y = top + 10; y < bottom - 12; y += 13) {
      for (let column = x + 6; column < x + width - 9; column += 10) {
        const chance = next();
        const pane = `M${px(column)} ${px(y)}h5v7h-5Z`;
        if (chance > 0.955) {
          changing += `<path d="${pane}" fill-opacity="${px(0.5 + sway(phase, 0.5, next()))}"/>`;
        } else if (chance > 0.62) steady += pane;
      }
    }
  }
  return `<g fill="#ffd99a"><path d="${steady}" fill-opacity=".85"/>${changing}</g>`;
}

const outline = (buildings: Building[]) =>
  buildings.map(({ x, width, top }) => `M${px(x)} 540V${px(top)}h${px(width)}V540Z`).join("");

function train(phase: number): string {
  // The five cars measure 526 from end to end. At phase 0 the train ends at x -34 and at phase 1
  // it begins at 1080, so it is out of view at the seam. The cars' lower edge, 417 + 29, meets the
  // viaduct at 446.
  const start = -560 + phase * 1640;
  let cars = "";
  for (let car = 0; car < 5; car++) {
    cars += `<g transform="translate(${px(start + car * 106)} 417)"><rect width="102" height="29" rx="5" fill="#c9d3dd"/><rect y="19" width="102" height="3" fill="#d8574a"/>
      <path d="M8 6h18v10h-18ZM30 6h18v10h-18ZM54 6h18v10h-18ZM76 6h18v10h-18Z" fill="#fff0c0"/></g>`;
  }
  return cars;
}

/** A city at nightfall; a train crosses the viaduct. */
export function ciudad(phase: number): string {
  let pillars = "";
  // The lamps further down stand 224 apart, twice this step, so changing one spacing alone would
  // put them out of line with the pillars.
  for (let x = 30; x < 960; x += 112) pillars += `M${x} 456h13v84h-13Z`;
  const beacon = px(0.5 + sway(phase, 0.5, 0, 5));
  return `<defs>${vertical("sky", [0, "#1f1b4a"], [0.3, "#5b357d"], [0.55, "#d2607f"], [0.75, "#ffb27a"])}
    ${glow("sun", [0, "#fff0cf", 0.95], [0.2, "#ffd9a0", 0.5], [1, "#ff9f7a", 0])}${glow("lamp", [0, "#ffe0a0", 0.8], [1, "#ffc070", 0])}</defs>
    ${fill("url(#sky)")}${stars(phase, 8, 60, 170)}<circle cx="330" cy="330" r="250" fill="url(#sun)"/>
    <path d="${outline(far)}" fill="#70427c"/>${windows(phase, far, 2, 470)}
    <path d="M672 250V150l3 -26l3 26V250Z" fill="#33255c"/><circle cx="675" cy="122" r="3.4" fill="#ff5a5a" fill-opacity="${beacon}"/>
    <path d="${outline(near)}" fill="#33255c"/>${windows(phase, near, 6, 520)}${train(phase)}
    <rect y="446" width="960" height="12" fill="#171233"/><path d="${pillars}" fill="#171233"/><rect y="508" width="960" height="40" fill="#120e2a"/>
    ${[90, 314, 538, 762].map((x) => `<circle cx="${x}" cy="478" r="30" fill="url(#lamp)"/><path d="M${x - 1} 480h2v30h-2Z" fill="#120e2a"/>`).join("")}`;
}
