/*
 * Offers the page's control over its window: brightness, full screen, orientation, the wake lock
 * and hiding the page until it may be seen. createWindowControls() keeps the brightness and the
 * count of holds in its closure. The other functions ask the browser directly and turn its
 * refusals into a plain answer or into nothing.
 */
import type { Orientation, WindowControls } from "../platform/window.ts";
import { createDimmer } from "./brightness.ts";
import { measureFrames } from "./frame_timings.ts";

export function createWindowControls(): WindowControls {
  let brightness = 1;
  let dim: ((value: number) => void) | null = null;
  // How many holds are open. With two of them, the first release leaves 1 and the page stays
  // hidden; the second shows it.
  let heldFrames = 0;
  return {
    setFullscreen,
    setOrientation: lockOrientation,
    setWakelock: createWakelock(),
    get brightness() {
      return brightness;
    },
    setBrightness(value) {
      // Null counts as full brightness; 1.7 becomes 1 and -0.2 becomes 0.
      brightness = Math.min(1, Math.max(0, value ?? 1));
      // Made at the first change and then used again.
      dim ??= createDimmer();
      dim(brightness);
    },
    onFrameTimings: measureFrames,
    holdFirstFrame() {
      let held = true;
      const show = () => {
        document.documentElement.style.visibility = heldFrames > 0 ? "hidden" : "";
      };
      heldFrames++;
      show();
      return () => {
        // Releasing twice counts once. Otherwise the second call would take away somebody else's
        // hold.
        if (!held) return;
        held = false;
        heldFrames--;
        show();
      };
    },
  };
}

/** False when the browser refuses, as it does without a tap. */
export async function setFullscreen(on: boolean): Promise<boolean> {
  try {
    // When the page is already as wanted, the browser isn't asked and the answer is true.
    if (on && !document.fullscreenElement) {
      await document.documentElement.requestFullscreen({ navigationUI: "hide" });
    } else if (!on && document.fullscreenElement) await document.exitFullscreen();
    return true;
  } catch {
    return false;
  }
}

interface OrientationLock {
  lock?(to: string): Promise<void>;
}

/** Only devices that can be turned, and mostly only in full screen, let a page choose. */
export async function lockOrientation(orientation: Orientation): Promise<void> {
  // Browsers differ in what they offer here, so the object and both of its methods are optional.
  const { orientation: turning } = screen as { orientation?: Partial<ScreenOrientation> & OrientationLock };
  if (orientation === "all") turning?.unlock?.();
  else await turning?.lock?.(orientation).catch(() => {});
}

/** The browser takes the lock back whenever the page is hidden. */
export function createWakelock(): (on: boolean) => Promise<void> {
  // Outlives the lock itself, so that a page that becomes visible again knows to ask for a new
  // one.
  let wanted = false;
  let lock: WakeLockSentinel | null = null;
  const update = async () => {
    if (wanted && (!lock || lock.released) && document.visibilityState === "visible") {
      const taken = await navigator.wakeLock?.request("screen").catch(() => null);
      // While the browser was answering, the wish may have ended or another call may have got a
      // lock. The surplus one is given back, or it would keep the screen on with nothing left to
      // release it.
      if (wanted && (!lock || lock.released)) lock = taken ?? null;
      else await taken?.release();
    } else if (!wanted) {
      const held = lock;
      // Forgotten before the wait, so that a call in between doesn't take it for a lock still
      // held.
      lock = null;
      await held?.release();
    }
  };
  document.addEventListener("visibilitychange", () => void update());
  return (on) => {
    wanted = on;
    return update();
  };
}

/** Whether the page reaches under a display's cut-out; the safe-area insets then say what to keep clear. */
export function setCutoutCovered(covered: boolean): void {
  const meta = document.querySelector<HTMLMetaElement>('meta[name="viewport"]');
  if (!meta) return;
  // The other settings stay: "width=device-width, viewport-fit=auto" becomes "width=device-width,
  // viewport-fit=cover".
  const others = meta.content.split(",").filter((part) => !part.trim().startsWith("viewport-fit"));
  meta.content = [...others, ` viewport-fit=${covered ? "cover" : "auto"}`].join(",");
}
