import type { ComponentChildren } from "preact";
import { render } from "preact";
import { enlargeRectangles } from "../../browser_platform/older_browsers/enlarged_rectangles.ts";
import { focusTopDialog, showAbovePage } from "../../ui_kit/index.ts";
import { styles } from "../styles.ts";
import { type Area, type Box, freePlace, inTurnedPage, miniSize, type Size } from "./mini_place.ts";
import { readSafeArea } from "./safe_area.ts";

export type FramePlace = "gone" | "full" | "mini" | "behind";

/**
 * The player's own document, above everything that the application shows. It stays for the page's life, unseen between two
 * films: some browsers never again play a video whose document went away.
 */
export class PlayerFrame {
  readonly #frame = document.createElement("iframe");
  #place: FramePlace = "gone";
  #mini: Box | null = null;
  /** The page that the mini window was placed in. */
  #page: Size | null = null;
  #ratio = 16 / 9;
  /** While the mini window shows: what the application asks lies above it. */
  #endMini: (() => void) | null = null;
  #keepClear: readonly Area[] = [];
  /** The control that had the focus before the player went behind the application. */
  #left: Element | null = null;
  /** The control of the application that had the focus before the player covered it. */
  #covered: Element | null = null;

  constructor() {
    const frame = this.#frame;
    frame.className = "native-player";
    frame.allow = "autoplay; fullscreen; picture-in-picture; screen-wake-lock";
    frame.popover = "manual";
    document.body.append(frame);
    // Written, not only empty: an empty document is laid out by the rules of old, and some browsers replace it
    this.document.open();
    this.document.write("<!doctype html><html><head></head><body></body></html>");
    this.document.close();
    enlargeRectangles(this.document.defaultView!);
    const style = this.document.createElement("style");
    style.textContent = styles;
    this.document.head.append(style);
    addEventListener("resize", () => this.#arrange());
    // What enters the top layer later lies above what was there
    document.addEventListener("fullscreenchange", () => this.#rise());
  }

  get window(): Window {
    return this.#frame.contentWindow!;
  }

  get document(): Document {
    return this.#frame.contentDocument!;
  }

  /** What plays, for who has the screen read aloud. */
  set title(title: string) {
    this.#frame.title = title;
    this.document.title = title;
  }

  open(view: ComponentChildren): void {
    this.document.documentElement.lang = document.documentElement.lang;
    this.#arrange();
    render(view, this.document.body);
  }

  show(place: FramePlace): void {
    if (place === this.#place) return;
    if (place === "behind") this.#left = this.document.activeElement;
    if (place === "full") this.#covered = document.activeElement;
    this.#place = place;
    this.document.documentElement.dataset.place = place;
    this.#arrange();
    this.#endMini?.();
    this.#endMini = place === "mini" ? showAbovePage(this.#frame) : null;
    this.#frame.popover = "manual";
    if (place === "full") this.#rise();
    else if (place !== "mini") this.#frame.hidePopover();
    for (const element of document.body.children) {
      if (element instanceof HTMLElement && element !== this.#frame) element.inert = place === "full";
    }
    if (place === "full") {
      this.takeFocus();
      (this.#left as HTMLElement | null)?.focus({ preventScroll: true });
      this.#left = null;
    } else {
      if (document.activeElement === this.#frame) this.#frame.blur();
      if (document.activeElement === document.body)
        (this.#covered as HTMLElement | null)?.focus({ preventScroll: true });
      this.#covered = null;
      focusTopDialog();
    }
  }

  /** Keys go to the player only while its frame has the focus. */
  takeFocus(): void {
    this.#frame.focus();
    this.window.focus();
  }

  setPictureShape(width: number, height: number): void {
    this.#ratio = width > 0 && height > 0 ? Math.min(2.4, Math.max(0.56, width / height)) : 16 / 9;
    this.#arrange();
  }

  keepClearOf(areas: readonly Area[]): void {
    this.#keepClear = areas;
    this.#arrange();
  }

  moveMini(byX: number, byY: number): void {
    if (!this.#mini) return;
    this.#mini = { ...this.#mini, left: this.#mini.left + byX, top: this.#mini.top + byY };
    this.#position(this.#mini);
  }

  /** The corner opposite to the grip stays where it is. */
  resizeMini(byWidth: number): void {
    const mini = this.#mini;
    if (!mini) return;
    const size = miniSize(mini.width + byWidth, this.#ratio, { width: innerWidth, height: innerHeight });
    this.#mini = {
      ...size,
      left: mini.left + mini.width - size.width,
      top: mini.top + mini.height - size.height,
    };
    this.#position(this.#mini);
  }

  /** After a drag: into the page again, and out of what must stay clear. */
  settleMini(): void {
    this.#arrange();
  }

  close(): void {
    this.show("gone");
    render(null, this.document.body);
    this.title = "";
    this.#mini = this.#left = null;
    this.#ratio = 16 / 9;
  }

  #arrange(): void {
    const page = { width: innerWidth, height: innerHeight };
    const root = this.document.documentElement;
    for (const [side, size] of Object.entries(readSafeArea())) root.style.setProperty(`--safe-${side}`, `${size}px`);
    root.dataset.device = document.documentElement.dataset.device;
    if (this.#place !== "mini") {
      this.#frame.style.cssText = `${frameStyle} inset: 0; width: 100%; height: 100%; visibility: ${this.#place === "full" ? "visible" : "hidden"}`;
      this.#enlarge();
      return;
    }
    if (this.#mini && this.#page) this.#mini = inTurnedPage(this.#mini, this.#page, page);
    this.#page = page;
    const size = miniSize(this.#mini?.width ?? Math.max(240, page.width * 0.26), this.#ratio, page);
    const corner = { left: page.width, top: page.height };
    this.#mini = freePlace({ ...corner, ...this.#mini, ...size }, page, this.#keepClear);
    this.#position(this.#mini);
  }

  #position({ left, top, width, height }: Box): void {
    this.#frame.style.cssText = `${frameStyle} inset: ${top}px auto auto ${left}px; width: ${width}px; height: ${height}px; border-radius: 14px; box-shadow: 0 12px 40px rgb(0 0 0 / 0.5)`;
    this.#enlarge();
  }

  /** As much as the page around it. Older browsers enlarge only the frame, and not what is in it. */
  #enlarge(): void {
    const missing = this.window.innerWidth / this.#frame.clientWidth;
    this.document.documentElement.style.setProperty("zoom", missing > 1.02 ? String(missing) : "");
  }

  #rise(): void {
    if (this.#place !== "full") return;
    const hadFocus = document.activeElement === this.#frame;
    if (this.#frame.matches(":popover-open")) this.#frame.hidePopover();
    this.#frame.showPopover();
    if (hadFocus) this.takeFocus();
  }
}

// "display" keeps the document laid out while it is hidden; "zoom" undoes that of a TV's page
const frameStyle =
  "position: fixed; display: block; margin: 0; padding: 0; border: 0; overflow: hidden; background: #000; color-scheme: dark; max-width: none; max-height: none;";
