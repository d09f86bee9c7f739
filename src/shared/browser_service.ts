/** A page to load in the host's browser; http and https only. */
export type WebPageRequest = {
  url: string;
  /** Sent with the first request alone: other servers have no business with them. */
  headers: Readonly<Record<string, string>>;
  /** Null: the browser's own. */
  userAgent: string | null;
  /** Language tag such as "es-ES". */
  language: string;
};

export type LoadedPage = {
  /** Where the page ended up. */
  url: string;
  html: string;
  /** What the script gave; null without one. */
  result: unknown;
};

/** In CSS pixels. */
export type ViewSize = { width: number; height: number; scale: number; isTouch: boolean };

/** Bits: 1 Alt, 2 Control, 4 Meta, 8 Shift. */
type Modifiers = { modifiers: number };

/** What the user does on a shown page. Places are in CSS pixels from the view's top left corner. */
export type ViewInput =
  | ({
      kind: "mouse";
      type: "mouseMoved" | "mousePressed" | "mouseReleased";
      x: number;
      y: number;
      button: "none" | "left" | "middle" | "right";
      /** Those held, as bits. */
      buttons: number;
      clickCount: number;
    } & Modifiers)
  | ({ kind: "mouse"; type: "mouseWheel"; x: number; y: number; deltaX: number; deltaY: number } & Modifiers)
  | {
      kind: "touch";
      type: "touchStart" | "touchMove" | "touchEnd" | "touchCancel";
      /** Those that still touch. */
      touchPoints: readonly { x: number; y: number; id: number }[];
    }
  | ({
      kind: "key";
      type: "keyDown" | "rawKeyDown" | "keyUp";
      key: string;
      code: string;
      windowsVirtualKeyCode: number;
      /** What the key writes. */
      text?: string;
    } & Modifiers)
  | { kind: "text"; text: string };

/**
 * What the page asks of the host's browser. Refusals are `PlatformError`s with a `BrowserFault` as their code. Views
 * are named by the page and tell what happens as `ViewEvent`s.
 */
export type BrowserCalls = {
  /** Loads a page that nobody sees and runs the script in it. */
  loadUnseen: { args: { page: WebPageRequest; script: string | null; timeoutMs: number }; result: LoadedPage };
  /** The script runs again and again until it gives something. */
  openView: { args: { view: string; page: WebPageRequest; script: string | null; size: ViewSize }; result: null };
  resizeView: { args: { view: string; size: ViewSize }; result: null };
  sendInput: { args: { view: string; input: ViewInput }; result: null };
  /** A picture was shown: the next may come. */
  pictureSeen: { args: { view: string; picture: number }; result: null };
  leaveFullscreen: { args: { view: string }; result: null };
  closeView: { args: { view: string }; result: null };
};

export type BrowserFault =
  /** No Chromium, Chrome or Edge on this device. */
  | "browser_missing"
  /** There is one, but it doesn't start, or it ended. */
  | "browser_failed"
  | "unreachable"
  | "timeout"
  | "crashed"
  | "script_failed"
  | "too_large"
  /** No http or https address. */
  | "invalid";

export type ViewEvent = { view: string } & (
  | { kind: "picture"; picture: number /** Base64. */; jpeg: string }
  /** 0 to 1. */
  | { kind: "progress"; value: number }
  | { kind: "fullscreen"; isOn: boolean }
  /** Whether a text field has the page's focus. */
  | { kind: "typing"; isOn: boolean }
  /** The script gave something. */
  | { kind: "found"; page: LoadedPage }
  | { kind: "failed"; code: BrowserFault; message: string }
);
