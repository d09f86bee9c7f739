/*
 * Moves the focus between controls with the arrow keys and keeps Tab inside the current region.
 * `pressed` first leaves a key to the text field or slider that needs it, then lets `moveFocus`
 * look for a control. Every element that gains the focus passes through `focused`, which stores it
 * in `last` and in its groups. `currentPlace` starts from `last` when nothing in the region has
 * the focus.
 */
import { controlTowards, rememberInGroups } from "./focus_groups.ts";
import { focusRegion } from "./focus_scopes.ts";
import { boxOf, focusablesIn, focusedElement, isFocusable, isNavigation } from "./focusables.ts";
import { followInputMode, inputMode } from "./input_mode.ts";
import { replaceLostFocus } from "./lost_focus.ts";
import { arrowDirections, type Direction, nearestIndex } from "./nearest_box.ts";
import { scrollFurther, scrollIntoMiddle } from "./scrolling.ts";

/** Moves the focus to the next control that way. False when there is none. */
export function moveFocus(direction: Direction): boolean {
  const region = focusRegion();
  const focused = focusedElement();
  const current = focused && region.contains(focused) ? focused : null;
  // Focus outside the region, or on the region itself, counts as none: this key press only brings
  // it in and goes no further.
  if (!current || current === region) {
    const first = currentPlace(region);
    if (first) take(first);
    return first !== null;
  }
  const next = controlTowards(boxOf(current), current, region, direction);
  if (next) take(next);
  // Scrolling also counts as an answer, so the browser doesn't scroll as well.
  return next !== null || scrollFurther(current, direction);
}

/** Answers arrow keys that no view has handled, and never lets the focus get lost. Called once, at the start. */
export function startArrowKeys(): () => void {
  const stops = [followInputMode(), replaceLostFocus()];
  document.addEventListener("focusin", focused);
  window.addEventListener("keydown", pressed);
  return () => {
    for (const stop of stops) stop();
    document.removeEventListener("focusin", focused);
    window.removeEventListener("keydown", pressed);
  };
}

let last: HTMLElement | null = null;

function take(control: HTMLElement): void {
  // Without the browser's own jump, the scrolling is left to `focused`.
  control.focus({ preventScroll: true });
}

function focused({ target }: FocusEvent): void {
  if (!(target instanceof HTMLElement)) return;
  last = target;
  rememberInGroups(target);
  if (inputMode.value === "keys" && isFocusable(target)) scrollIntoMiddle(target);
}

function pressed(event: KeyboardEvent): void {
  if (event.defaultPrevented || event.altKey || event.ctrlKey || event.metaKey) return;
  if (event.key === "Tab") keepTabInside(event);
  // Comes after Tab, since Shift+Tab must stay inside too; Shift with an arrow is left to
  // selecting text.
  if (event.shiftKey) return;
  // A held key would press, one after the other, what its first press brought up.
  if (event.key === "Enter" && event.repeat && !isTextField(event.target)) event.preventDefault();
  const direction = arrowDirections[event.key];
  // `moveFocus` acts at once, so it must come last, after the field has had its say.
  if (direction && !fieldNeeds(event.target, direction) && moveFocus(direction)) event.preventDefault();
}

function isTextField(target: EventTarget | null): target is HTMLInputElement | HTMLTextAreaElement {
  if (target instanceof HTMLTextAreaElement) return true;
  return target instanceof HTMLInputElement && !["button", "checkbox", "radio", "range"].includes(target.type);
}

/** Whether the key moves the caret or the slider instead. */
function fieldNeeds(target: EventTarget | null, direction: Direction): boolean {
  const isSideways = direction === "left" || direction === "right";
  if (target instanceof HTMLInputElement && target.type === "range") return isSideways;
  // Up and down leave a single-line input at once, but a textarea only from its start or end.
  if (!isTextField(target) || (!isSideways && target instanceof HTMLInputElement)) return false;
  const { selectionStart, selectionEnd, value } = target;
  if (selectionStart !== selectionEnd) return true;
  // With "abc", right leads out only from caret position 3, left only from 0.
  return direction === "left" || direction === "up" ? selectionStart !== 0 : selectionStart !== value.length;
}

function keepTabInside(event: KeyboardEvent): void {
  const region = focusRegion();
  if (region === document.body) return;
  const controls = focusablesIn(region);
  const edge = event.shiftKey ? controls[0] : controls.at(-1);
  // Between the edges the browser moves on by itself. At the edge, or from outside, the focus
  // wraps: of three controls, Tab on the third leads to the first.
  if (document.activeElement !== edge && region.contains(document.activeElement)) return;
  event.preventDefault();
  (event.shiftKey ? controls.at(-1) : controls[0])?.focus();
}

/** Where to begin when nothing has the focus: at or near the control that had it last. */
function currentPlace(region: HTMLElement): HTMLElement | null {
  const controls = focusablesIn(region);
  if (last?.isConnected && region.contains(last) && last.checkVisibility()) {
    // If it can no longer take the focus but still shows, its nearest neighbour stands in.
    return controls.includes(last) ? last : (controls[nearestIndex(boxOf(last), controls.map(boxOf))] ?? null);
  }
  const visible = controls.filter((control) => {
    const { top, bottom, left, right } = boxOf(control);
    return bottom > 0 && right > 0 && top < innerHeight && left < innerWidth;
  });
  const wanted = visible.find((control) => control.matches("[data-autofocus]"));
  // A marked control on screen comes first, then one outside the navigation, then the region's
  // first control, even off screen.
  return wanted ?? visible.find((control) => !isNavigation(control)) ?? controls[0] ?? null;
}
