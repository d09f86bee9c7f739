/*
 * Draws one SVG picture of the scene for a given phase. The ridge and forest outlines are made
 * once, when the module loads, and a call only shifts them, so they keep their shape from picture
 * to picture. What stands later in the returned string covers what stands before it: sky, sun,
 * ranges, birds, forest.
 */
import { canvas, fill, glow, land, pine, px, scatter, sway, vertical } from "./drawing.ts";

const ridges = [
  { path: land(1.2, 330, 46), colour: "#b77a8c" },
  { path: land(4.1, 372, 48), colour: "#8a5f86" },
  { path: land(2.6, 415, 42), colour: "#5d4a77" },
  { path: land(6.3, 460, 30), colour: "#3a3560" },
];
const forest = (() => {
  const next = scatter(7);
  let path = land(3.3, 512, 14, false);
  for (let x = -30; x < 1000; x += 9 + next() * 16) {
    path += pine(x, 520 - 10 * Math.sin(x * 0.006 + 3.3) + next() * 8, 30 + next() * 46);
  }
  return path;
})();

/** Dawn over mountain ranges, mist between them, birds passing. */
export function sierra(phase: number): string {
  const ranges = ridges
    .map(({ path, colour }, depth) => {
      // Each mist follows its own ridge, so it veils that ridge and is covered by the next.
      const mist = `<ellipse cx="${px(480 + sway(phase, 70, depth * 0.3))}" cy="${395 + depth * 42}" rx="620" ry="34" fill="url(#mist)"/>`;
      return `<path d="${path}" fill="${colour}" transform="translate(${px(sway(phase, 2 + depth * 2.5))})"/>${mist}`;
    })
    .join("");
  let birds = "";
  for (let bird = 0; bird < 7; bird++) {
    const rank = Math.abs(bird - 3);
    // Bird 3 leads, and each rank trails it by 22. At phase 0 the leader is at -120, and at phase
    // 1 the last birds are at canvas.width + 74: the flock is outside the picture at both ends, so
    // starting over shows no jump.
    const x = -120 + (canvas.width + 260) * phase - rank * 22;
    const y = 190 - 60 * Math.sin(phase * Math.PI) + (bird - 3) * 11;
    const wing = 3 + sway(phase, 4, bird * 0.13, 14);
    birds += `M${px(x - 8)} ${px(y - wing)}Q${px(x - 3)} ${px(y - wing * 0.4)} ${px(x)} ${px(y)}Q${px(x + 3)} ${px(y - wing * 0.4)} ${px(x + 8)} ${px(y - wing)}`;
  }
  return `<defs>${vertical("sky", [0, "#35426f"], [0.3, "#80618f"], [0.52, "#e58d7a"], [0.68, "#ffd7a1"])}
    ${glow("sun", [0, "#fffbe6"], [0.09, "#fff0c0"], [0.13, "#ffe2a0", 0.55], [0.45, "#ffc98a", 0.2], [1, "#ffc080", 0])}
    ${glow("mist", [0, "#ffe8d6", 0.42], [1, "#ffe0d0", 0])}</defs>${fill("url(#sky)")}
    <circle cx="655" cy="${px(268 + sway(phase, 3))}" r="${px(290 + sway(phase, 10, 0.2))}" fill="url(#sun)"/>${ranges}
    <path d="${birds}" fill="none" stroke="#33294d" stroke-width="1.8" stroke-linecap="round"/>
    <path d="${forest}" fill="#1d1c3a" transform="translate(${px(sway(phase, 12))})"/>`;
}
