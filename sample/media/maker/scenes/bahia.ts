/*
 * Builds the SVG markup of a bay at night for one phase of the loop. The hills are fixed shapes
 * made once, while glints, beam and boat follow the phase. The sea is painted over the foot of the
 * hills to give a straight waterline, and glints, lighthouse and boat are then laid on top.
 */
import { fill, glow, horizontal, land, px, scatter, stars, sway, vertical } from "./drawing.ts";

const hills = land(5.4, 322, 16, false);
const farHills = land(2.2, 312, 24);

/**
 * Rows of glints lie under the moon at x 300, closer together near the horizon: the first is at y
 * 338, the last at about 533. The spread grows from 10 to about 96, which gives the depth. Each
 * glint takes three numbers, in a fixed order that must not depend on the phase.
 */
function moonPath(phase: number): string {
  const next = scatter(21);
  let drawn = "";
  for (let row = 0; row < 42; row++) {
    const y = 338 + row ** 1.42;
    const spread = 10 + row * 2.1;
    for (let glint = 0; glint < 3; glint++) {
      const shift = next();
      const width = spread * (0.35 + 0.65 * next()) * (0.65 + sway(phase, 0.35, shift, 2));
      const x = 300 + (next() - 0.5) * spread * 1.9 + sway(phase, 5, shift);
      const light = 0.35 + sway(phase, 0.25, shift + 0.3, 2);
      drawn += `<rect x="${px(x - width / 2)}" y="${px(y)}" width="${px(width)}" height="${px(1 + row * 0.05)}" rx="1" fill-opacity="${px(light)}"/>`;
    }
  }
  return `<g fill="#fdf1cf">${drawn}</g>`;
}

function boat(phase: number): string {
  // The tilt below has a shift of 0.3 against 0.1 here, so it runs a fifth of a cycle ahead of the
  // lift.
  const lift = sway(phase, 2.5, 0.1, 2);
  return `<g transform="translate(${px(585 + sway(phase, 14))} ${px(408 + lift)}) rotate(${px(sway(phase, 2.4, 0.3, 2))})">
    <path d="M-46 0H48L34 17H-33Z" fill="#0b1626"/><path d="M1 -4V-104L50 -8Z" fill="#e9dcc4"/>
    <path d="M-3 -6V-92L-38 -8Z" fill="#bdb3ab"/><circle cx="-20" cy="6" r="2.4" fill="#ffd27a"/>
    <ellipse cx="-20" cy="25" rx="13" ry="2" fill="#ffd27a" fill-opacity=".35"/></g>`;
}

function lighthouse(phase: number): string {
  // The light goes round twice a loop. At phase 0 `turn` is 1 and the beam reaches 560 to the
  // right; at 0.125 it is 0 and the lamp swells to radius 9; at 0.25 it is -1 and the beam points
  // left. The gradient is swapped with the sign so that the bright end stays at the lamp.
  const turn = Math.cos(phase * 2 * Math.PI * 2);
  const reach = 560 * turn;
  const beam = `<path d="M838 216L${px(838 + reach)} ${px(182 - 10 * Math.abs(turn))}V${px(252 + 16 * Math.abs(turn))}Z" fill="url(#${turn > 0 ? "beamRight" : "beamLeft"})"/>`;
  return `${beam}<path d="M760 350Q800 306 850 310Q930 314 980 350V364H740Z" fill="#0a1522"/>
    <path d="M829 312L833 228H843L847 312Z" fill="#dccfc2"/><path d="M830.5 284L831.5 262H844.5L845.5 284Z" fill="#a4473f"/>
    <rect x="831" y="208" width="14" height="18" rx="3" fill="#1a2433"/><circle cx="838" cy="217" r="${px(5 + 4 * (1 - Math.abs(turn)))}" fill="#fff3c4"/>`;
}

/** A moonlit bay: a boat at anchor, a lighthouse, the moon's path on the water. */
export function bahia(phase: number): string {
  return `<defs>${vertical("sky", [0, "#0a1330"], [0.4, "#1d3558"], [0.62, "#4f7389"])}
    ${vertical("sea", [0, "#3c6076"], [0.25, "#1f3f59"], [1, "#081527"])}
    ${glow("moon", [0, "#fffaf0"], [0.16, "#fff6dd"], [0.175, "#ffeec4", 0.45], [0.5, "#b9cfe0", 0.14], [1, "#9fc0d8", 0])}
    ${horizontal("beamRight", [0, "#fff3c4", 0.5], [1, "#fff3c4", 0])}${horizontal("beamLeft", [0, "#fff3c4", 0], [1, "#fff3c4", 0.5])}</defs>
    ${fill("url(#sky)")}${stars(phase, 5, 110, 290)}<circle cx="300" cy="140" r="210" fill="url(#moon)"/>
    <path d="${farHills}" fill="#35536a"/><path d="${hills}" fill="#213c52"/>
    <rect y="336" width="960" height="204" fill="url(#sea)"/>${moonPath(phase)}${lighthouse(phase)}${boat(phase)}`;
}
