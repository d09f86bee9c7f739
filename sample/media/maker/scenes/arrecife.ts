/*
 * Builds the SVG markup of an underwater scene for one phase of the loop. Placement comes from
 * seeded number sequences that restart on each call, so only the phase moves things. Whatever
 * jumps back at the end of the loop does so while off the canvas or fully transparent.
 */
import { fill, glow, land, passage, px, scatter, sway, vertical } from "./drawing.ts";

/**
 * Each ray widens downwards and leans left, its foot swaying by 40 around a point 210 left of its
 * top. The opacity stays between 0.1 and 0.7.
 */
function rays(phase: number): string {
  let drawn = "";
  for (let ray = 0; ray < 9; ray++) {
    const top = 120 + ray * 90;
    const foot = top - 210 + sway(phase, 40, ray * 0.17);
    const width = 30 + (ray % 3) * 22;
    drawn += `<path d="M${top} -10h${width * 0.5}L${px(foot + width * 2.2)} 500H${px(foot)}Z" fill-opacity="${px(0.4 + sway(phase, 0.3, ray * 0.29))}"/>`;
  }
  return `<g fill="url(#ray)">${drawn}</g>`;
}

/**
 * The bell beats three times a loop, its half width going from 35 to 45 while the body rises by up
 * to 7. Threads hang from roots that scale with that width, so they stay under the bell; they are
 * 100 long in the middle and 73 at the edges.
 */
function jelly(phase: number, x: number, y: number, size: number, shift: number, colour: string): string {
  const beat = sway(phase, 1, shift, 3);
  const half = 40 + beat * 5;
  let threads = "";
  for (let thread = -3; thread <= 3; thread++) {
    const root = thread * half * 0.25;
    const swing = sway(phase, 9, shift + thread * 0.06, 3);
    threads += `M${px(root)} 4C${px(root + swing)} 34 ${px(root - swing)} 62 ${px(root + swing * 0.8)} ${100 - Math.abs(thread) * 9}`;
  }
  const place = `translate(${px(x + sway(phase, 22, shift))} ${px(y - beat * 7 + sway(phase, 12, shift + 0.2))}) rotate(${px(sway(phase, 7, shift + 0.3))}) scale(${size})`;
  return `<g transform="${place}"><circle r="95" fill="url(#halo)"/><path d="${threads}" fill="none" stroke="${colour}" stroke-width="2.2" stroke-linecap="round" stroke-opacity=".65"/>
    <path d="M${px(-half)} 6Q${px(-half)} -46 0 -48T${px(half)} 6Q${px(half * 0.5)} ${px(-3 - beat * 3)} 0 5T${px(-half)} 6Z" fill="${colour}" fill-opacity=".85"/>
    <path d="M${px(-half * 0.55)} -10Q${px(-half * 0.4)} -34 ${px(-half * 0.05)} -38" fill="none" stroke="#fff" stroke-width="3.5" stroke-linecap="round" stroke-opacity=".5"/></g>`;
}

/**
 * The fish start at x 1120 to 1320 and end at -280 to -80, out of view both times, so the jump
 * back is not seen. The tail's two strokes cancel out, bringing the outline back to the body at
 * any swing.
 */
function shoal(phase: number): string {
  const next = scatter(13);
  let drawn = "";
  for (let fish = 0; fish < 26; fish++) {
    const x = 1120 - phase * 1400 + next() * 200;
    const y = 250 + next() * 90 + sway(phase, 12, next(), 2);
    const tail = sway(phase, 3, next(), 16);
    drawn += `M${px(x)} ${px(y)}q9 -6 19 0l7 ${px(-4 + tail)}v8l-7 ${px(-4 - tail)}q-10 6 -19 0Z`;
  }
  return `<path d="${drawn}" fill="#ffcf87"/>`;
}

/**
 * Does not depend on the phase, so it is built once.
 */
const bed = land(1.4, 488, 12, false);

/** Under the surface: jellyfish, a shoal, rays of light. */
export function arrecife(phase: number): string {
  const next = scatter(19);
  let weeds = "";
  for (let weed = 0; weed < 30; weed++) {
    const x = next() * 960;
    const height = 40 + next() * 90;
    // The shift grows with x, so the bend runs through the weeds as a wave instead of moving them
    // all together.
    const bend = sway(phase, 16, x * 0.001, 1);
    weeds += `M${px(x)} 515C${px(x + bend * 0.2)} ${px(515 - height * 0.4)} ${px(x - bend * 0.4)} ${px(515 - height * 0.7)} ${px(x + bend)} ${px(515 - height)}`;
  }
  let bubbles = "";
  for (let bubble = 0; bubble < 34; bubble++) {
    // A bubble falls back by 240 when `way` wraps, but its light is 0 then. Bubbles continue the
    // weeds' number sequence, so another count of weeds would also move every bubble.
    const { way, light } = passage(phase, next());
    const x = next() * 960 + sway(way, 7, next(), 2);
    bubbles += `<circle cx="${px(x)}" cy="${px(420 + next() * 120 - way * 240)}" r="${px(1.4 + next() * 4)}" stroke-opacity="${px(light * 0.6)}"/>`;
  }
  return `<defs>${vertical("sea", [0, "#4fc3c8"], [0.3, "#1f8fa8"], [0.7, "#125a80"], [1, "#0b3358"])}${vertical("ray", [0, "#eaffee", 0.42], [1, "#d0fff0", 0])}
    ${glow("halo", [0, "#fff", 0.2], [1, "#fff", 0])}${vertical("sand", [0, "#2a6a86"], [1, "#123a5c"])}</defs>${fill("url(#sea)")}${rays(phase)}
    ${shoal(phase)}${jelly(phase, 700, 170, 0.62, 0.4, "#ffb3c8")}${jelly(phase, 250, 205, 1.2, 0, "#ff9ab4")}${jelly(phase, 545, 300, 0.85, 0.7, "#d6a5ff")}
    <path d="${bed}" fill="url(#sand)"/><path d="${weeds}" fill="none" stroke="#0c4a5c" stroke-width="6" stroke-linecap="round"/>
    <path d="M90 520q-16 -54 -40 -66M90 520q-2 -60 6 -84M90 520q18 -48 46 -58M800 524q-20 -50 -46 -58M800 524q0 -66 4 -92M800 524q20 -44 40 -70" fill="none" stroke="#d9607a" stroke-width="11" stroke-linecap="round"/>
    <g fill="none" stroke="#e8ffff" stroke-width="1.3">${bubbles}</g>`;
}
