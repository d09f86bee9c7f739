import { type ReadonlySignal, signal } from "@preact/signals";

/** "keys": remote control or keyboard; "pointer": mouse or touch. */
export type InputMode = "keys" | "pointer";

const mode = signal<InputMode>("pointer");

/** What the viewer used last. Focus is only shown with "keys". */
export const inputMode: ReadonlySignal<InputMode> = mode;

export function setInputMode(next: InputMode): void {
  mode.value = next;
  document.documentElement.dataset.input = next;
}

export function followInputMode(): () => void {
  setInputMode(mode.value);
  const keys = ({ key, target }: KeyboardEvent) => {
    // The screen keyboards of phones send it too.
    if (key === "Enter" && target instanceof HTMLInputElement) return;
    if (/^(Arrow|Tab$|Enter$|Select$)/.test(key)) setInputMode("keys");
  };
  const pointer = () => setInputMode("pointer");
  const pressed = ({ pointerType }: PointerEvent) => {
    pointer();
    // Browsers leave the last tapped control in its hover state; styles for a hovering mouse don't apply.
    if (pointerType === "touch") document.documentElement.dataset.input = "touch";
  };
  // A remote's jitter or a mouse on the sofa must not take the focus mark away.
  const moved = (event: PointerEvent) => {
    if (mode.value === "keys" && Math.abs(event.movementX) + Math.abs(event.movementY) > 6) pointer();
  };
  window.addEventListener("keydown", keys, true);
  window.addEventListener("pointerdown", pressed, true);
  window.addEventListener("pointermove", moved, { capture: true, passive: true });
  return () => {
    window.removeEventListener("keydown", keys, true);
    window.removeEventListener("pointerdown", pressed, true);
    window.removeEventListener("pointermove", moved, true);
  };
}
