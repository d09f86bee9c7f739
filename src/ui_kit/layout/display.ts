/** TV interfaces are laid out for this width and enlarged to fill the screen, to be read from the sofa. */
const tvWidth = 960;

let zoom = 1;

/** Called once, at the start. On a TV style sheets can't use `vw` and `vh`: those ignore the enlargement. */
export function setDisplayLayout(isTv: boolean): () => void {
  const root = document.documentElement;
  root.dataset.device = isTv ? "tv" : "phone";
  const resize = () => {
    zoom = isTv ? Math.max(1, innerWidth / tvWidth) : 1;
    root.style.setProperty("zoom", zoom === 1 ? "" : String(zoom));
  };
  resize();
  window.addEventListener("resize", resize);
  return () => window.removeEventListener("resize", resize);
}

/** Device pixels for each logical pixel. */
export function displayScale(): number {
  return devicePixelRatio * zoom;
}

/** In logical pixels; 600 or more is a tablet or TV. */
export function shortestDisplaySide(): number {
  return Math.min(innerWidth, innerHeight) / zoom;
}
