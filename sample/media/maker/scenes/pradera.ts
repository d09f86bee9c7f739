/*
 * Builds the SVG markup of a meadow for one phase of the loop. Three fixed hills are painted from
 * back to front with the mills between them, so that a nearer hill can cover the foot of a mill.
 * One seeded sequence places first the clouds and then the flowers, and only the phase moves them.
 */
import { fill, glow, land, passage, px, scatter, sway, vertical } from "./drawing.ts";

const hills = [land(0.4, 350, 34, false), land(2.6, 396, 28, false), land(5.1, 452, 20, false)];

/**
 * `x` and `foot` mark the middle of the base. The sails make one full turn a loop at any size, and
 * `x` is also added as degrees, so the mills are out of step: 300, 470 and 735 leave 30, 20 and 15
 * within a quarter turn.
 */
function mill(phase: number, x: number, foot: number, size: number): string {
  const sails = [0, 90, 180, 270]
    .map(
      (angle) =>
        `<path d="M-1.5 0L-2 -62H12L9 -12H1.5Z" fill="#fffaf0" stroke="#b9a58c" transform="rotate(${angle})"/>`,
    )
    .join("");
  return `<g transform="translate(${x} ${foot}) scale(${size})"><path d="M-17 0L-11 -76H11L17 0Z" fill="#f7efe2"/><path d="M2 0V-76H11L17 0Z" fill="#d9cbb9"/>
    <path d="M-14 -74L0 -96L14 -74Z" fill="#a8503e"/><rect x="-4" y="-18" width="8" height="18" rx="4" fill="#6d4a3a"/>
    <g transform="translate(0 -76) rotate(${px(phase * 360 + x)})">${sails}</g></g>`;
}

function cloud(x: number, y: number, size: number, light: number): string {
  return `<g transform="translate(${px(x)} ${px(y)}) scale(${size})" fill-opacity="${px(light)}"><path d="M-70 16A22 22 0 0 1 -52 -18A34 34 0 0 1 8 -30A27 27 0 0 1 54 -12A17 17 0 0 1 66 16Z"/></g>`;
}

/** A bright meadow: windmills, clouds, flowers in the wind. */
export function pradera(phase: number): string {
  const next = scatter(23);
  let clouds = "";
  for (let index = 0; index < 7; index++) {
    const { way, light } = passage(phase, index / 7);
    // `index * 3 % 7` gives 0, 3, 6, 2, 5, 1, 4, so every slot is used once and clouds that follow
    // each other in time are not neighbours. The light is raised and capped, which keeps a cloud
    // at full strength from about 0.19 to 0.81 of its way.
    clouds += cloud(
      60 + ((index * 3) % 7) * 140 + way * 60,
      60 + next() * 130,
      0.6 + next() * 0.8,
      Math.min(1, light * 1.8) * 0.92,
    );
  }
  let stalks = "";
  let flowers = "";
  for (let flower = 0; flower < 90; flower++) {
    const x = next() * 960;
    const foot = 490 + next() * 60;
    const height = 18 + next() * 26;
    const lean = sway(phase, 5, x * 0.0016, 2);
    // The control point is straight above the foot, so the stalk leaves the ground upright and
    // bends only higher up. The flower head below must use the same `x + lean` and `foot - height`
    // to stay on its stalk.
    stalks += `M${px(x)} ${px(foot)}Q${px(x)} ${px(foot - height / 2)} ${px(x + lean)} ${px(foot - height)}`;
    const colour = ["#ff6f61", "#fff4d8", "#ffd23f", "#c77dff"][Math.floor(next() * 4)];
    flowers += `<circle cx="${px(x + lean)}" cy="${px(foot - height)}" r="${px(2.6 + next() * 2.6)}" fill="${colour}"/>`;
  }
  return `<defs>${vertical("sky", [0, "#4aa3df"], [0.5, "#a9dcf0"], [0.7, "#e9f6e4"])}${glow("sun", [0, "#fffef0"], [0.18, "#fffbd8"], [0.2, "#fff6c0", 0.45], [1, "#fff2b0", 0])}
    ${vertical("a", [0, "#a5d08a"], [1, "#7db76c"])}${vertical("b", [0, "#7fc060"], [1, "#4f9a4a"])}${vertical("c", [0, "#58a848"], [1, "#226b3a"])}</defs>
    ${fill("url(#sky)")}<circle cx="170" cy="96" r="150" fill="url(#sun)"/><g fill="#fff">${clouds}</g>
    <path d="${hills[0]}" fill="url(#a)"/>${mill(phase, 300, 340, 0.5)}${mill(phase, 470, 372, 0.62)}<path d="${hills[1]}" fill="url(#b)"/>${mill(phase, 735, 416, 1.25)}
    <path d="${hills[2]}" fill="url(#c)"/><path d="${stalks}" fill="none" stroke="#1d5a30" stroke-width="1.6"/>${flowers}`;
}
