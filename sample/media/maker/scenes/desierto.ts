/*
 * Builds the SVG markup of a desert morning for one phase of the loop. The balloons come from a
 * fixed table and float on small closed paths, while clouds fade in, drift and fade out. Sky, far
 * dunes, balloons and near dunes are painted in that order.
 */
import { fill, glow, horizontal, passage, px, sway, vertical } from "./drawing.ts";

/**
 * `size` is a scale that also sets how far the balloon drifts; `shift` is a part of a cycle, from
 * 0 to 1, that keeps the balloons out of step.
 */
type Balloon = { x: number; y: number; size: number; colours: [string, string]; shift: number };

const balloons: Balloon[] = [
  { x: 250, y: 190, size: 1.25, colours: ["#d6453d", "#f7d9a0"], shift: 0 },
  { x: 520, y: 120, size: 0.62, colours: ["#2f7f86", "#f2ead3"], shift: 0.35 },
  { x: 742, y: 218, size: 0.9, colours: ["#e08a2c", "#6b3f6e"], shift: 0.6 },
  { x: 640, y: 272, size: 0.34, colours: ["#7a4b8c", "#f7c7a4"], shift: 0.15 },
  { x: 420, y: 262, size: 0.42, colours: ["#c94f5d", "#ffffff"], shift: 0.8 },
];

/**
 * The sideways sway runs a quarter cycle ahead of the upward one, so the balloon goes round a flat
 * ellipse: 20 by 16.25 to each side at size 1.25. The envelope is three nested shapes in
 * alternating colours, which leaves stripes, and the outermost outline is laid over them again for
 * the shading.
 */
function balloon(phase: number, { x, y, size, colours: [main, second], shift }: Balloon): string {
  const place = `translate(${px(x + sway(phase, 16 * size, shift + 0.25))} ${px(y + sway(phase, 13 * size, shift))}) rotate(${px(sway(phase, 1.6, shift))}) scale(${size})`;
  return `<g transform="${place}"><path d="M-13 62L-7 86M13 62L7 86" stroke="#6b4a3c" stroke-width="1.4"/>
    <path d="M0 -70C48 -70 66 -34 62 -4C58 26 24 46 14 64H-14C-24 46 -58 26 -62 -4C-66 -34 -48 -70 0 -70Z" fill="${main}"/>
    <path d="M0 -70C30 -70 40 -34 38 -4C35 26 14 46 8 64H-8C-14 46 -35 26 -38 -4C-40 -34 -30 -70 0 -70Z" fill="${second}"/>
    <path d="M0 -70C13 -70 17 -34 16 -4C15 26 6 46 3 64H-3C-6 46 -15 26 -16 -4C-17 -34 -13 -70 0 -70Z" fill="${main}"/>
    <path d="M0 -70C48 -70 66 -34 62 -4C58 26 24 46 14 64H-14C-24 46 -58 26 -62 -4C-66 -34 -48 -70 0 -70Z" fill="url(#round)"/>
    <rect x="-9" y="85" width="18" height="13" rx="2.5" fill="#7a4f35"/></g>`;
}

/** Balloons above the dunes in the morning. */
export function desierto(phase: number): string {
  let clouds = "";
  for (let cloud = 0; cloud < 4; cloud++) {
    // The clouds start a quarter of a loop apart. Each jumps back by 70 when `way` wraps, while
    // its light is 0.
    const { way, light } = passage(phase, cloud / 4);
    clouds += `<ellipse cx="${px(120 + cloud * 250 + way * 70)}" cy="${70 + (cloud % 3) * 34}" rx="${130 + cloud * 16}" ry="9" fill-opacity="${px(light * 0.5)}"/>`;
  }
  // The balloons are sorted from small to large so that nearer ones cover farther ones; `toSorted`
  // leaves the table as it is. The lit and shaded sides of a dune repeat the same crest points,
  // such as 330 386 to 470 440, so both paths must be changed together or a gap opens.
  return `<defs>${vertical("sky", [0, "#5fa8b8"], [0.4, "#c4d9c8"], [0.62, "#fbdcae"], [0.75, "#f9bf8f"])}
    ${glow("sun", [0, "#fffdf0"], [0.14, "#fff7d6"], [0.17, "#fff0c0", 0.5], [1, "#ffe2a8", 0])}${glow("cloud", [0, "#ffffff", 0.9], [1, "#fff", 0])}
    ${horizontal("round", [0, "#fff", 0.22], [0.45, "#fff", 0], [1, "#3a1630", 0.36])}
    ${vertical("far", [0, "#efb185"], [1, "#d98e63"])}${vertical("light", [0, "#f3b06f"], [1, "#d8813f"])}${vertical("shade", [0, "#a9564a"], [1, "#8a3f3f"])}
    ${vertical("near", [0, "#e2924e"], [1, "#a9532f"])}</defs>${fill("url(#sky)")}
    <circle cx="840" cy="122" r="200" fill="url(#sun)"/><g fill="url(#cloud)">${clouds}</g>
    <path d="M0 372Q130 330 260 362T520 350T760 366T960 340V540H0Z" fill="url(#far)"/>
    ${balloons
      .toSorted((one, other) => one.size - other.size)
      .map((one) => balloon(phase, one))
      .join("")}
    <path d="M0 440Q150 350 330 386Q420 404 470 440T700 540H0Z" fill="url(#light)"/><path d="M330 386Q290 430 350 470T420 540H960V540H700Q560 450 470 440Q420 404 330 386Z" fill="url(#shade)"/>
    <path d="M420 540Q600 400 790 408Q900 414 960 452V540Z" fill="url(#near)"/><path d="M790 408Q750 450 820 486T850 540H960V452Q900 414 790 408Z" fill="url(#shade)"/>`;
}
