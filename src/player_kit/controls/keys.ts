import { arrowDirections, boxOf, type Direction, focusablesIn, nearestBox } from "../../ui_kit/index.ts";
import type { ControlledPlayer } from "./controlled_player.ts";

export interface PlayerKeys {
  readonly window: Window;
  readonly root: HTMLElement;
  readonly player: ControlledPlayer & { togglePlay(): void };
  /** Whether nothing else in the window may have the focus. */
  readonly keepsFocus?: boolean;
  /**
   * On a TV: a pause gives the play button the focus, and playing on from there clears the view at once. Arrow keys move
   * through the film only on the seek bar; a seek that still waits is dropped when that loses the focus.
   */
  readonly leadsToPlay?: boolean;
  /** Whether keys are meant for the player now. */
  hasKeys(): boolean;
  /** False: the key goes on to whoever else wants it. */
  goBack(): boolean;
  /** By `KeyboardEvent.key`; letters in lower case. */
  readonly shortcuts: Readonly<Record<string, () => unknown>>;
}

const backKeys = ["Escape", "GoBack", "BrowserBack", "XF86Back", "Backspace"];
const playButton = ".icon-button--play";

/** Keyboard and remote control, until the answered function is called. */
export function listenToKeys(keys: PlayerKeys): () => void {
  const { window, root, player, keepsFocus = false, leadsToPlay = false, hasKeys, goBack, shortcuts } = keys;
  const { document } = window;
  const { bars, scrubber, playback } = player;

  const focused = () => {
    const element = document.activeElement;
    return element && element !== root && root.contains(element) ? (element as HTMLElement) : null;
  };

  /** With a remote control there is always one, and the film is to be seen. */
  const isTv = document.documentElement.dataset.device === "tv";
  const isControlInUse = () => !isTv && focused()?.matches(":focus-visible") === true;

  /** They don't go by themselves while one of their controls has the focus. Full screen is left first. */
  const leaveBars = () => {
    if (root.dataset.fullScreen || !bars.areShown.value || !isControlInUse()) return false;
    bars.hide();
    return true;
  };

  const region = () => root.querySelector<HTMLElement>(".panel") ?? root;

  /** Never the way out, which comes first: a second press would take it. */
  const focusFirst = () => {
    const controls = focusablesIn(region());
    const first = ["[data-autofocus]", playButton]
      .map((wanted) => controls.find((control) => control.matches(wanted)))
      .find(Boolean);
    (first ?? controls.at(-1))?.focus();
  };

  const reveal = ({ target }: Event) => {
    if (!(target as Element).matches(".reveal-controls")) return;
    bars.show();
    window.requestAnimationFrame(focusFirst);
  };

  /** False: there is nothing more that way. */
  const move = (direction: Direction) => {
    const current = focused();
    if (!current || !region().contains(current)) {
      focusFirst();
      return true;
    }
    const controls = focusablesIn(region()).filter((control) => control !== current);
    const isSideways = direction === "left" || direction === "right";
    const next =
      acrossBar(current, direction, controls) ??
      controls[nearestBox(boxOf(current), controls.map(boxOf), direction, isSideways)];
    next?.focus();
    next?.scrollIntoView({ block: "nearest", inline: "nearest" });
    return next !== undefined;
  };

  const arrow = (direction: Direction) => {
    const isSideways = direction === "left" || direction === "right";
    const control = focused();
    const isInRange = control?.matches("input[type=range]");
    if (isSideways && isInRange) return false;
    const isOnBar = control?.matches(".seek-bar") === true;
    const movesFilm = isOnBar || (!leadsToPlay && (!control || !bars.areShown.value));
    if (isSideways && !bars.panel.value && movesFilm) {
      scrubber.step(direction === "left" ? -1 : 1);
      if (bars.areShown.value) bars.show();
      return true;
    }
    const wereShown = bars.isLocked.value || bars.areShown.value;
    bars.show();
    if (wereShown) return move(direction);
    // Once it can take the focus
    window.requestAnimationFrame(focusFirst);
    return true;
  };

  /** False: the browser finds the next control. */
  const tab = (isBackwards: boolean) => {
    const wereShown = bars.areShown.value;
    bars.show();
    if (!wereShown) {
      window.requestAnimationFrame(focusFirst);
      return true;
    }
    const controls = focusablesIn(region());
    const current = focused();
    const isInside = current !== null && region().contains(current);
    if (!keepsFocus || (isInside && current !== controls.at(isBackwards ? 0 : -1))) return false;
    controls.at(isBackwards ? -1 : 0)?.focus();
    return true;
  };

  /** A pause shows where the film stands; to play on clears the view. */
  const togglePlay = () => {
    const willPlay = !playback.isPlaying.value;
    player.togglePlay();
    if (willPlay && !bars.panel.value) {
      bars.hide();
      return;
    }
    bars.show();
    if (leadsToPlay)
      window.requestAnimationFrame(() => focused() ?? root.querySelector<HTMLElement>(playButton)?.focus());
  };

  const all: PlayerKeys["shortcuts"] = {
    k: togglePlay,
    MediaPlayPause: togglePlay,
    MediaPlay: () => playback.isPlaying.value || togglePlay(),
    MediaPause: () => playback.isPlaying.value && togglePlay(),
    j: () => scrubber.skip(-10),
    l: () => scrubber.skip(10),
    MediaRewind: () => scrubber.step(-1),
    MediaFastForward: () => scrubber.step(1),
    Home: () => playback.seek(0),
    ...shortcuts,
  };

  const pressed = (event: KeyboardEvent) => {
    if (event.defaultPrevented || event.altKey || event.ctrlKey || event.metaKey || !hasKeys()) return;
    const { key } = event;
    const direction = arrowDirections[key];
    if (backKeys.includes(key)) {
      if (event.repeat || goBack() || leaveBars()) event.preventDefault();
    } else if (bars.isLocked.value && !["Enter", "Tab", " "].includes(key)) {
      event.preventDefault();
      bars.show();
    } else if (direction) {
      if (arrow(direction)) event.preventDefault();
    } else if (key === "Tab") {
      if (tab(event.shiftKey)) event.preventDefault();
    } else if (key === "Enter" || key === " ") {
      const control = focused();
      const isForFilm = control?.matches(isTv && !leadsToPlay ? ".seek-bar" : `.seek-bar, ${playButton}`);
      const isControl = control !== null && !isForFilm && bars.areShown.value;
      if (isControl) bars.show();
      if (isControl && !event.repeat) return;
      event.preventDefault();
      if (!event.repeat) togglePlay();
    } else if (/^\d$/.test(key) && scrubber.canSeek) {
      playback.seek((playback.durationMs * Number(key)) / 10);
      bars.show();
    } else {
      const shortcut = all[key] ?? all[key.toLowerCase()];
      if (!shortcut) return;
      event.preventDefault();
      shortcut();
    }
  };

  const leave = ({ target }: Event) => {
    if (leadsToPlay && (target as Element).matches(".seek-bar")) scrubber.dropSteps();
  };

  const stopStaying = bars.stayWhile(isControlInUse);
  window.addEventListener("keydown", pressed, true);
  root.addEventListener("focusout", leave);
  root.addEventListener("focusin", reveal);
  root.addEventListener("click", reveal);
  return () => {
    stopStaying();
    window.removeEventListener("keydown", pressed, true);
    root.removeEventListener("focusout", leave);
    root.removeEventListener("focusin", reveal);
    root.removeEventListener("click", reveal);
  };
}

/** Below the long bar the row begins at its beginning, and all of the row leads up to the bar. */
function acrossBar(current: HTMLElement, direction: Direction, controls: readonly HTMLElement[]) {
  const isBar = (control: HTMLElement) => control.matches(".seek-bar");
  if (direction === "down" && isBar(current)) {
    return controls.find((control) => control.matches(".action") && boxOf(control).top >= boxOf(current).top);
  }
  const bar = direction === "up" && current.closest("footer") ? controls.find(isBar) : undefined;
  return bar && boxOf(bar).bottom <= boxOf(current).top ? bar : undefined;
}
