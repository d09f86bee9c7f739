const tau = Math.PI * 2;

/** What the scenes' coordinates refer to. */
export const canvas = { width: 960, height: 540 };

/** Goes to and fro between -amplitude and +amplitude, `cycles` times a loop. */
export function sway(phase: number, amplitude: number, shift = 0, cycles = 1): number {
  return amplitude * Math.sin(tau * (phase * cycles + shift));
}

/** A thing that appears, travels and fades once a loop, beginning at its own moment: how far it is, how visible. */
export function passage(phase: number, start: number): { way: number; light: number } {
  const way = (phase + start) % 1;
  return { way, light: Math.sin(Math.PI * way) };
}

/** The same numbers between 0 and 1 for the same seed, so that each frame draws the same world. */
export function scatter(seed: number): () => number {
  let state = seed;
  return () => {
    state = (state + 0x6d2b79f5) | 0;
    let mixed = Math.imul(state ^ (state >>> 15), state | 1);
    mixed ^= mixed + Math.imul(mixed ^ (mixed >>> 7), mixed | 61);
    return ((mixed ^ (mixed >>> 14)) >>> 0) / 2 ** 32;
  };
}

export function px(value: number): string {
  return value.toFixed(2);
}

type Stop = [offset: number, colour: string, opacity?: number];

function stops(list: Stop[]): string {
  return list
    .map(
      ([offset, colour, opacity = 1]) => `<stop offset="${offset}" stop-color="${colour}" stop-opacity="${opacity}"/>`,
    )
    .join("");
}

export function vertical(id: string, ...list: Stop[]): string {
  return `<linearGradient id="${id}" x2="0" y2="1">${stops(list)}</linearGradient>`;
}

export function horizontal(id: string, ...list: Stop[]): string {
  return `<linearGradient id="${id}">${stops(list)}</linearGradient>`;
}

export function glow(id: string, ...list: Stop[]): string {
  return `<radialGradient id="${id}">${stops(list)}</radialGradient>`;
}

export function fill(paint: string): string {
  return `<rect width="960" height="540" fill="${paint}"/>`;
}

/** Height of a mountain line at x: broad shapes with finer ones on top. */
function ridgeHeight(seed: number, x: number): number {
  let height = 0;
  let weight = 1;
  for (let wave = 0; wave < 5; wave++) {
    const length = 0.0052 * 1.93 ** wave;
    const turn = Math.sin(x * length + seed * (wave + 1.7));
    height += weight * (1 - 2 * Math.abs(turn));
    weight *= 0.46;
  }
  return height;
}

/** A land line from edge to edge (with room to sway), closed at the bottom. `rugged` false gives soft hills. */
export function land(seed: number, level: number, height: number, rugged = true): string {
  const points: string[] = [];
  for (let x = -60; x <= 1020; x += rugged ? 6 : 12) {
    const y = rugged ? ridgeHeight(seed, x) : Math.sin(x * 0.006 + seed) + 0.4 * Math.sin(x * 0.013 + seed * 2.3);
    points.push(`${x} ${px(level - height * y)}`);
  }
  return `M-60 560L${points.join("L")}L1020 560Z`;
}

/** Stars that twinkle, each in its own time. */
export function stars(phase: number, seed: number, count: number, bottom: number): string {
  const next = scatter(seed);
  let drawn = "";
  for (let star = 0; star < count; star++) {
    const x = next() * 960;
    const y = next() ** 1.3 * bottom;
    const size = 0.5 + next() ** 3 * 1.5;
    const light = 0.55 + sway(phase, 0.35, next(), 1 + Math.floor(next() * 3));
    drawn += `<circle cx="${px(x)}" cy="${px(y)}" r="${px(size)}" fill-opacity="${px(light)}"/>`;
  }
  return `<g fill="#fff">${drawn}</g>`;
}

export function pine(x: number, foot: number, height: number): string {
  let path = "";
  for (let tier = 0; tier < 4; tier++) {
    const top = foot - height * (1 - tier * 0.2);
    const half = height * (0.09 + tier * 0.055);
    path += `M${px(x)} ${px(top)}L${px(x + half)} ${px(top + height * 0.36)}L${px(x - half)} ${px(top + height * 0.36)}Z`;
  }
  return `${path}M${px(x - height * 0.025)} ${px(foot - height * 0.06)}h${px(height * 0.05)}v${px(height * 0.09)}h${px(-height * 0.05)}Z`;
}
