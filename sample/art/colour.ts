export type Colour = string;

const parts = (colour: Colour) => [1, 3, 5].map((at) => Number.parseInt(colour.slice(at, at + 2), 16));

/** Between two "#rrggbb" colours: 0 is the first, 1 the second. */
export function mix(from: Colour, to: Colour, share: number): Colour {
  const b = parts(to);
  return `#${parts(from)
    .map((value, i) =>
      Math.round(value + (b[i]! - value) * share)
        .toString(16)
        .padStart(2, "0"),
    )
    .join("")}`;
}

/** 0 is black, 1 white, as the eye weighs them. */
export function brightness(colour: Colour): number {
  const [red, green, blue] = parts(colour) as [number, number, number];
  return (red * 0.3 + green * 0.59 + blue * 0.11) / 255;
}
