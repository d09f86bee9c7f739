/** In seconds. Times come back a little changed. */
export const samePlace = 0.05;

/** How much the element holds from its position on without a gap. */
export function secondsAhead({ buffered, currentTime }: HTMLVideoElement): number {
  for (let index = 0; index < buffered.length; index++) {
    const end = buffered.end(index);
    if (buffered.start(index) <= currentTime + samePlace && end > currentTime) return end - currentTime;
  }
  return 0;
}
