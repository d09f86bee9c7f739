/** Requests of the page from before a reload may still be answered: theirs are lower. */
let last = Date.now();

export function nextRequestNumber(): number {
  return ++last;
}
