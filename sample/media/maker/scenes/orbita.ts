/*
 * Builds the SVG markup of a ringed planet in space for one phase of the loop. Depth comes from
 * painting order alone: the back halves of the rings go before the planet and the front halves
 * after it, and the moon changes sides during its orbit. Stars drift and fade on their own
 * schedule behind everything.
 */
import { fill, glow, horizontal, passage, px, scatter, stars, sway, vertical } from "./drawing.ts";

function driftingStars(phase: number): string {
  const next = scatter(31);
  let drawn = "";
  for (let star = 0; star < 120; star++) {
    // Cubing makes most stars small and slow. The same value sets speed and size, so the larger
    // ones, up to radius 2.5, also travel farthest, up to 82 a loop.
    const near = next() ** 3;
    const { way, light } = passage(phase, next());
    const x = next() * 1040 - 20 - way * (12 + near * 70);
    drawn += `<circle cx="${px(x)}" cy="${px(next() * 540)}" r="${px(0.6 + near * 1.9)}" fill-opacity="${px(light)}"/>`;
  }
  return `<g fill="#eaf0ff">${drawn}</g>`;
}

/** A ringed planet, its moon going round, stars drifting past. */
export function orbita(phase: number): string {
  const angle = phase * 2 * Math.PI;
  // The orbit is centred on 590 262, which must match the planet's own translation below. The
  // radius goes from 11 at the far side to 19 at the near side.
  const moon = `<g transform="translate(${px(590 + 330 * Math.cos(angle))} ${px(262 + 74 * Math.sin(angle))})">
    <circle r="${px(15 + 4 * Math.sin(angle))}" fill="#d9c7c9"/><circle r="${px(15 + 4 * Math.sin(angle))}" fill="url(#night)"/></g>`;
  // The moon changes layer when the sine passes 0. It is then 330 to the side of the centre,
  // beyond the rings' reach of about 250, so the change is not seen.
  const inFront = Math.sin(angle) > 0;
  let bands = "";
  for (let band = 0; band < 9; band++) {
    const y = -120 + band * 30 + sway(phase, 2, band * 0.17);
    // The bands are wider than the disc, 190 against 138, so their tips stay outside the clip even
    // when they sway by 12.
    bands += `<ellipse cx="${px(sway(phase, 12, band * 0.2))}" cy="${px(y)}" rx="190" ry="${px(7 + (band % 3) * 4)}" fill="${["#f6c9a0", "#b4617a", "#ffdcb4"][band % 3]}" fill-opacity=".4"/>`;
  }
  // Takes an arc with sweep flag 1 for the upper half, behind the planet, or 0 for the lower half
  // in front.
  const ring = (half: string) =>
    `<g fill="none" transform="rotate(-14)"><path d="${half}" stroke="#e9c9b2" stroke-width="15" stroke-opacity=".75"/></g>`;
  const wideRing = (half: string) =>
    `<g fill="none" transform="rotate(-14)"><path d="${half}" stroke="#a88bb4" stroke-width="9" stroke-opacity=".6"/></g>`;
  return `<defs>${vertical("sky", [0, "#080a1e"], [0.6, "#1a1440"], [1, "#2c1748"])}
    ${glow("rose", [0, "#c8407e", 0.4], [0.5, "#7a3190", 0.2], [1, "#5a2a90", 0])}${glow("blue", [0, "#2f74c8", 0.42], [1, "#2350a0", 0])}
    ${horizontal("planet", [0, "#ffd9a8"], [0.4, "#e58f76"], [0.75, "#8a3f6c"], [1, "#2b1642"])}${glow("air", [0.8, "#ffc9a0", 0.35], [1, "#ff9a90", 0])}
    ${horizontal("night", [0.3, "#1a1030", 0], [1, "#120a28", 0.9])}<clipPath id="disc"><circle r="138"/></clipPath></defs>
    ${fill("url(#sky)")}<ellipse cx="${px(230 + sway(phase, 14))}" cy="390" rx="430" ry="250" fill="url(#rose)"/>
    <ellipse cx="${px(360 + sway(phase, 18, 0.4))}" cy="110" rx="420" ry="210" fill="url(#blue)"/>${stars(phase, 17, 120, 540)}${driftingStars(phase)}
    ${inFront ? "" : moon}<g transform="translate(590 262)"><circle r="172" fill="url(#air)"/>
    ${ring("M-215 0A215 46 0 0 1 215 0")}${wideRing("M-246 0A246 56 0 0 1 246 0")}
    <circle r="138" fill="url(#planet)"/><g clip-path="url(#disc)"><g transform="rotate(-14)">${bands}</g></g><circle r="138.5" fill="url(#night)"/>
    ${ring("M-215 0A215 46 0 0 0 215 0")}${wideRing("M-246 0A246 56 0 0 0 246 0")}</g>${inFront ? moon : ""}`;
}
