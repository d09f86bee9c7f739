import { backPriority } from "../../navigation/navigator.ts";
import { find } from "../../services/registry.ts";
import { overlays } from "../../ui_kit/index.ts";

const backKeys = ["Escape", "GoBack", "BrowserBack", "XF86Back"];

/** The remote's back key, Escape, and an open dialog or sheet, which closes before the page does. */
export function listenToBackKeys(): () => void {
  const navigator = find("navigator");
  const pressed = (event: KeyboardEvent) => {
    if (event.defaultPrevented || !isBackKey(event)) return;
    event.preventDefault();
    if (!event.repeat) void navigator.requestBack();
  };
  window.addEventListener("keydown", pressed);
  const stopOverlays = navigator.onBack({
    name: "overlays",
    priority: backPriority.overlay,
    handle: () => overlays.closeTop(),
  });
  return () => {
    window.removeEventListener("keydown", pressed);
    stopOverlays();
  };
}

function isBackKey({ key, target }: KeyboardEvent): boolean {
  // Remote controls send Backspace, which a text field needs itself.
  if (key === "Backspace") return !(target instanceof HTMLElement && target.matches("input, textarea"));
  return backKeys.includes(key);
}
