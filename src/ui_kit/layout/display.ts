/** TV interfaces are laid out for this width and enlarged to fill the screen, to be read from the sofa. */
const tvWidth = 960;
/** However large a viewer wants texts, this much fits beside each other. */
const narrowestWidth = 320;
const standardTextSize = 16;

let zoom = 1;

/** Called once, at the start. On a TV style sheets can't use `vw` and `vh`: those ignore the enlargement. */
export function setDisplayLayout(isTv: boolean): () => void {
  const root = document.documentElement;
  root.dataset.device = isTv ? "tv" : "phone";
  const resize = () => {
    zoom = Math.max(1, isTv ? innerWidth / tvWidth : Math.min(wantedTextScale(), innerWidth / narrowestWidth));
    root.style.setProperty("zoom", zoom === 1 ? "" : String(zoom));
  };
  resize();
  window.addEventListener("resize", resize);
  return () => window.removeEventListener("resize", resize);
}

/** From the text size in the browser's settings. All grows with the texts, as they have their places in it. */
function wantedTextScale(): number {
  return Number.parseFloat(getComputedStyle(document.documentElement).fontSize) / standardTextSize;
}

/** Device pixels for each logical pixel. */
export function displayScale(): number {
  return devicePixelRatio * zoom;
}

/** In logical pixels. */
export function displaySize(): { readonly width: number; readonly height: number } {
  return { width: innerWidth / zoom, height: innerHeight / zoom };
}

/** In logical pixels; 600 or more is a tablet or TV. */
export function shortestDisplaySide(): number {
  const { width, height } = displaySize();
  return Math.min(width, height);
}
