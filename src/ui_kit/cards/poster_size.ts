/** Logical pixels; the picture of a film or series on a card. */
export let posterCardWidth = 130;
export let posterCardHeight = posterHeightFor(posterCardWidth);

/** Called once, at the start. */
export function setPosterCardWidth(width: number): void {
  posterCardWidth = width;
  posterCardHeight = posterHeightFor(width);
}

export function posterHeightFor(width: number): number {
  return width * 1.4634146341463417;
}
