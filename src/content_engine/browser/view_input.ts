/*
 * Translates DOM events into the input messages that StreamedPage sends to the host's browser,
 * with names and fields like those of the Chrome DevTools Protocol. Mouse, wheel and touch places
 * are converted to the view's own pixels, while the pointer of a remote control already comes in
 * them. The functions keep no state, so the order of the messages is up to the caller.
 */
import type { ViewInput } from "../../shared/browser_service.ts";

type Place = { readonly x: number; readonly y: number };
type Modified = Pick<MouseEvent, "altKey" | "ctrlKey" | "metaKey" | "shiftKey">;

/**
 * Indexed by MouseEvent.button, where 0 is left; side buttons, from 3 on, lie past the end and
 * become "none".
 */
const buttonNames = ["left", "middle", "right"] as const;
const mouseTypes = { mousedown: "mousePressed", mouseup: "mouseReleased", mousemove: "mouseMoved" } as const;
const touchTypes = {
  touchstart: "touchStart",
  touchmove: "touchMove",
  touchend: "touchEnd",
  touchcancel: "touchCancel",
} as const;

/** In pixels of the view, also where the interface is enlarged. */
function placeIn(
  view: HTMLElement,
  { clientX, clientY }: { readonly clientX: number; readonly clientY: number },
): Place {
  // The rectangle includes any scaling and clientWidth doesn't. If a view of 1000 pixels is drawn
  // 1500 wide, a click 300 from its left edge gives 300 / 1500 * 1000 = 200.
  const { left, top, width, height } = view.getBoundingClientRect();
  return {
    x: ((clientX - left) / width) * view.clientWidth,
    y: ((clientY - top) / height) * view.clientHeight,
  };
}

/**
 * One bit for each key, so Ctrl with Shift gives 2 + 8 = 10.
 */
function modifiersOf({ altKey, ctrlKey, metaKey, shiftKey }: Modified): number {
  return Number(altKey) + 2 * Number(ctrlKey) + 4 * Number(metaKey) + 8 * Number(shiftKey);
}

export function mouseInput(view: HTMLElement, event: MouseEvent): ViewInput {
  // During a move event.button is 0, which would read as the left button. What is held in a drag
  // is still told by buttons.
  const isMove = event.type === "mousemove";
  return {
    kind: "mouse",
    type: mouseTypes[event.type as keyof typeof mouseTypes],
    ...placeIn(view, event),
    button: isMove ? "none" : (buttonNames[event.button] ?? "none"),
    buttons: event.buttons,
    clickCount: isMove ? 0 : event.detail,
    modifiers: modifiersOf(event),
  };
}

/**
 * Any mode but pixels is multiplied by 40, so three lines become 120.
 */
export function wheelInput(view: HTMLElement, event: WheelEvent): ViewInput {
  // Some mice count in lines.
  const unit = event.deltaMode === WheelEvent.DOM_DELTA_PIXEL ? 1 : 40;
  return {
    kind: "mouse",
    type: "mouseWheel",
    ...placeIn(view, event),
    deltaX: event.deltaX * unit,
    deltaY: event.deltaY * unit,
    modifiers: modifiersOf(event),
  };
}

export function touchInput(view: HTMLElement, event: TouchEvent): ViewInput {
  // Holds only the fingers still on the surface, so the list is empty when the last one lifts. The
  // identifier lets a finger be followed from one event to the next.
  const touchPoints = [...event.touches].map((touch) => ({ ...placeIn(view, touch), id: touch.identifier }));
  return { kind: "touch", type: touchTypes[event.type as keyof typeof touchTypes], touchPoints };
}

/** Null for keys that belong to the application or its browser, and for text that is still being composed. */
export function keyInput(event: KeyboardEvent): ViewInput | null {
  const { key, code, keyCode, ctrlKey, metaKey, altKey } = event;
  // For null StreamedPage leaves the event alone. That is why Ctrl+V still pastes into its text
  // area, from where the text is sent on.
  const isOurs = ctrlKey || metaKey || /^(Escape|GoBack|BrowserBack|XF86Back|F\d+)$/.test(key);
  if (isOurs || event.isComposing || key === "Unidentified" || key === "Process" || key === "Dead") return null;
  // Enter types a carriage return and a key with a one-character name types itself, unless Alt is
  // held. Keys such as ArrowLeft have no text.
  const text = key === "Enter" ? "\r" : key.length === 1 && !altKey ? key : undefined;
  // A press with text is a keyDown, as for "a"; one without is a rawKeyDown, as for ArrowLeft.
  const type = event.type === "keyup" ? "keyUp" : text ? "keyDown" : "rawKeyDown";
  return { kind: "key", type, key, code, windowsVirtualKeyCode: keyCode, text, modifiers: modifiersOf(event) };
}

/** A press of the pointer that a remote control moves. */
export function clickInputs(place: Place): readonly ViewInput[] {
  const press = { kind: "mouse", ...place, button: "left", clickCount: 1, modifiers: 0 } as const;
  // The order matters: the press comes first with the left button's bit set, then the release with
  // none held.
  return [
    { ...press, type: "mousePressed", buttons: 1 },
    { ...press, type: "mouseReleased", buttons: 0 },
  ];
}
