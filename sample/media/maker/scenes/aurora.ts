/*
 * Builds the SVG markup of a winter night for one phase of the loop. Ground and trees are made
 * once when the module loads, while light curtains, smoke, stars and lamp glow are worked out for
 * each phase. Layers are painted from back to front, so their order in the markup decides what
 * hides what.
 */
import { fill, glow, land, pine, px, scatter, stars, sway, vertical } from "./drawing.ts";

const snow = land(0.9, 430, 26, false);
const nearSnow = land(3.9, 480, 16, false);
const woods = (() => {
  const next = scatter(11);
  let path = "";
  for (let tree = 0; tree < 46; tree++) {
    const x = next() * 960;
    // Keeps the clearing free for the cabin, which stands between x 602 and 700; fewer than 46
    // trees may therefore remain.
    if (x > 560 && x < 740) continue;
    path += pine(x, 452 + next() * 26, 50 + next() * 70);
  }
  return path;
})();

/**
 * A curtain is a row of strips 10 wide, and the gradient stretches over each strip's own box, so
 * every strip shows all its colours whatever its height. Height stays at 48 or more (120 - 46 -
 * 26). `index` also picks the gradient, so it must be 0, 1 or 2.
 */
function curtain(phase: number, index: number): string {
  let drawn = "";
  for (let x = -20; x < 980; x += 10) {
    const base = 268 - index * 46 + 34 * Math.sin(x * 0.0065 + index * 2) + sway(phase, 16, x * 0.0011 + index * 0.3);
    const height = 120 + 46 * Math.sin(x * 0.011 + index) + sway(phase, 26, x * 0.003 + index * 0.21);
    const light = 0.34 + 0.16 * Math.sin(x * 0.023 + index * 1.7) + sway(phase, 0.14, x * 0.0057 + index * 0.4, 2);
    drawn += `<rect x="${x}" y="${px(base - height)}" width="10" height="${px(height)}" fill-opacity="${px(Math.max(0.04, light))}"/>`;
  }
  return `<g fill="url(#veil${index})">${drawn}</g>`;
}

/** Northern lights over a snowy clearing with a cabin. */
export function aurora(phase: number): string {
  let smoke = "";
  for (let puff = 0; puff < 6; puff++) {
    // Each puff rises twice a loop; the factor must be whole or the smoke would jump at the seam.
    // A new puff has radius 3 and starts at y 408 behind the chimney, which is painted later and
    // hides its sudden appearance.
    const way = (phase * 2 + puff / 6) % 1;
    smoke += `<circle cx="${px(668 + way * 22 + sway(way, 4))}" cy="${px(408 - way * 70)}" r="${px(3 + way * 11)}" fill-opacity="${px(0.22 * (1 - way))}"/>`;
  }
  return `<defs>${vertical("sky", [0, "#050a1f"], [0.55, "#10294a"], [0.85, "#1f5560"])}
    ${vertical("veil0", [0, "#7d5cff", 0], [0.45, "#3fd6c0", 0.5], [0.9, "#7dffb0", 0.95], [1, "#c8ffd8", 0])}
    ${vertical("veil1", [0, "#c25cff", 0], [0.5, "#5a86ff", 0.4], [0.92, "#54f0b4", 0.8], [1, "#a8ffd0", 0])}
    ${vertical("veil2", [0, "#ff6cc8", 0], [0.5, "#9a6cff", 0.45], [0.95, "#4fc8e8", 0.6], [1, "#8ff0ff", 0])}
    ${vertical("snow", [0, "#a9d8d8"], [0.4, "#5f93a8"], [1, "#2a4d6c"])}${glow("lamp", [0, "#ffc870", 0.75], [1, "#ffb050", 0])}</defs>
    ${fill("url(#sky)")}${stars(phase, 3, 150, 400)}${curtain(phase, 2)}${curtain(phase, 1)}${curtain(phase, 0)}
    <path d="${land(2.7, 400, 30)}" fill="#14304a"/><path d="${snow}" fill="url(#snow)"/><path d="${woods}" fill="#0a1a2b"/>
    <g fill="#d5ecf0">${smoke}</g><circle cx="650" cy="448" r="90" fill="url(#lamp)" fill-opacity="${px(0.8 + sway(phase, 0.08, 0, 5))}"/>
    <path d="M612 462V432H690V462Z" fill="#2c1d1d"/><path d="M602 436L650 404L700 436Z" fill="#dff2f4"/><path d="M663 416V400H673V422Z" fill="#2c1d1d"/>
    <path d="M624 440H640V454H624ZM662 440H678V454H662Z" fill="#ffd88a"/><path d="${nearSnow}" fill="#8fc0ca"/>`;
}
