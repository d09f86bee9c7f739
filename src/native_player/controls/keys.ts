/*
 * Turns key presses in the player's document into commands and moves of the focus, and gives back
 * a function that stops the listening. A keydown goes through one ordered chain: back keys, the
 * lock, arrows, Enter or Space, digits, and last the table of shortcuts. Arrows either step the
 * scrubber or move the focus to a neighbouring control. Whether keys or the pointer were used last
 * is kept in the root element's data-input.
 */
import { arrowDirections, boxOf, type Direction, focusablesIn, nearestBox } from "../../ui_kit/index.ts";
import type { NativePlayer } from "../native_player.ts";
import { speeds } from "../playback/native_playback.ts";

const backKeys = ["Escape", "GoBack", "BrowserBack", "XF86Back", "Backspace"];

/** Keyboard and remote control. Focus is only shown while they are in use. */
export function listenToKeys(frameWindow: Window, root: HTMLElement, player: NativePlayer): () => void {
  const { document } = frameWindow;
  const { dataset } = document.documentElement;
  const { bars, scrubber, playback, levels } = player;
  const usePointer = () => {
    dataset.input = "pointer";
  };

  // The body, or an element outside the player, counts as no focus at all.
  const focused = () => {
    const element = document.activeElement;
    return element && element !== document.body && root.contains(element) ? (element as HTMLElement) : null;
  };

  // An open panel confines the focus; without one the whole player is searched.
  const region = () => root.querySelector<HTMLElement>(".panel") ?? root;

  /** Never the way out, which comes first: a second press would take it. */
  const focusFirst = () => {
    // The selectors are tried in their order of rank, not in document order: a marked button wins
    // over play, and the last control serves when neither is there.
    const controls = focusablesIn(region());
    const first = ["[data-autofocus]", ".icon-button--play"]
      .map((wanted) => controls.find((control) => control.matches(wanted)))
      .find(Boolean);
    (first ?? controls.at(-1))?.focus();
  };

  const move = (direction: Direction) => {
    const current = focused();
    // When the focus is lost, or left behind an opened panel, there is no useful box to measure
    // from, so it starts afresh.
    if (!current || !region().contains(current)) return focusFirst();
    const controls = focusablesIn(region()).filter((control) => control !== current);
    const isSideways = direction === "left" || direction === "right";
    // Below the long bar the row begins at its beginning
    const isToRow = direction === "down" && current.matches(".seek-bar");
    // The index found is one into controls, so the boxes must come from that same filtered list.
    // Without a match next is undefined and the focus stays where it is.
    const next = isToRow
      ? root.querySelector<HTMLElement>(".action")
      : controls[nearestBox(boxOf(current), controls.map(boxOf), direction, isSideways)];
    next?.focus();
    next?.scrollIntoView({ block: "nearest", inline: "nearest" });
  };

  const arrow = (direction: Direction) => {
    const isSideways = direction === "left" || direction === "right";
    const control = focused();
    const isInRange = control?.matches("input[type=range]");
    // False leaves the event to the browser, which moves the slider itself.
    if (isSideways && isInRange) return false;
    const isOnBar = control === null || control.matches(".seek-bar");
    // Left and right seek while no panel is open and either the bars are hidden or the focus is
    // nowhere or on the seek bar. With a button focused under shown bars they move along the row
    // instead.
    if (isSideways && !bars.panel.value && (!bars.areShown.value || isOnBar)) {
      scrubber.step(direction === "left" ? -1 : 1);
      // Shown bars stay up for longer; hidden ones aren't brought up by a mere step.
      if (bars.areShown.value) bars.show();
      return true;
    }
    if (bars.isLocked.value || bars.areShown.value) {
      bars.show();
      move(direction);
    } else {
      // The first arrow up or down only reveals the bars and puts the focus on a first control;
      // the direction counts from the next press on.
      bars.show();
      // Once it can take the focus
      frameWindow.requestAnimationFrame(focusFirst);
    }
    return true;
  };

  /** A pause shows where the film stands; to play on clears the view. */
  const togglePlay = () => {
    player.togglePlay();
    if (playback.isPlaying.value && !bars.panel.value) bars.hide();
    else bars.show();
  };

  const changeSpeed = (by: number) => {
    // Finds the first speed not below the current one, which needs the list in rising order. The
    // clamp holds both ends: on the last of five, at is 4 and one step up gives min(4, 5), still
    // 4.
    const at = speeds.findIndex((speed) => speed >= playback.speed.value);
    const speed = speeds[Math.min(speeds.length - 1, Math.max(0, at + by))]!;
    playback.setSpeed(speed);
    player.showMessage(`${speed}×`);
  };

  const shortcuts: Readonly<Record<string, () => unknown>> = {
    k: () => togglePlay(),
    MediaPlayPause: () => togglePlay(),
    MediaPlay: () => playback.play(),
    MediaPause: () => playback.pause(),
    MediaStop: () => player.ask("back"),
    j: () => scrubber.skip(-10),
    l: () => scrubber.skip(10),
    MediaRewind: () => scrubber.step(-1),
    MediaFastForward: () => scrubber.step(1),
    MediaTrackPrevious: () => player.stepEpisode(-1),
    MediaTrackNext: () => player.stepEpisode(1),
    p: () => player.stepEpisode(-1),
    n: () => player.stepEpisode(1),
    Home: () => playback.seek(0),
    m: () => levels.toggleMute(),
    "+": () => levels.set("volume", levels.volume.value + 0.05),
    "-": () => levels.set("volume", levels.volume.value - 0.05),
    f: () => player.fullscreen.toggle(),
    i: () => player.ask("minimize"),
    c: () => bars.open("subtitles"),
    s: () => bars.open("subtitles"),
    a: () => bars.open("audio"),
    "<": () => changeSpeed(-1),
    ">": () => changeSpeed(1),
  };

  const pressed = (event: KeyboardEvent) => {
    // Combinations with Alt, Ctrl or Meta are left to the browser. Shift is let through, since
    // "+", "<" and ">" need it on many keyboards.
    if (event.altKey || event.ctrlKey || event.metaKey || player.place.value !== "full") return;
    const { key } = event;
    const direction = arrowDirections[key];
    if (/^(Arrow|Tab$|Enter$)/.test(key)) dataset.input = "keys";
    if (backKeys.includes(key)) {
      event.preventDefault();
      // A held back key is swallowed but acts once, so it can't run through several levels in one
      // press.
      if (!event.repeat) player.goBack({ hidesBars: true });
    } else if (bars.isLocked.value && !["Enter", "Tab", " "].includes(key)) {
      // While locked, other keys only show the bars. Enter, Tab and Space pass, so that a focused
      // control can still be reached and pressed.
      event.preventDefault();
      bars.show();
    } else if (direction) {
      if (arrow(direction)) event.preventDefault();
    } else if (key === "Enter" || key === " ") {
      const control = focused();
      // On a visible control the browser's own click does the work; on the seek bar or with no
      // focus the key plays or pauses.
      const isControl = control !== null && !control.matches(".seek-bar") && bars.areShown.value;
      if (isControl) bars.show();
      // The first press returns before preventDefault, so the click happens. Repeats go on to it,
      // so a held key doesn't click again and again.
      if (isControl && !event.repeat) return;
      event.preventDefault();
      if (!event.repeat) togglePlay();
    } else if (/^\d$/.test(key) && scrubber.canSeek) {
      // A digit is a tenth of the whole: 5 in a film of 7200000 ms seeks to 3600000.
      playback.seek((playback.durationMs * Number(key)) / 10);
      bars.show();
    } else {
      // The exact name comes first, for keys such as "Home" and "MediaPlay"; the lower case then
      // lets a "K" from Shift or Caps Lock find "k".
      const shortcut = shortcuts[key] ?? shortcuts[key.toLowerCase()];
      if (!shortcut) return;
      event.preventDefault();
      shortcut();
    }
  };

  dataset.input = dataset.device === "tv" ? "keys" : "pointer";
  frameWindow.addEventListener("keydown", pressed);
  // Listens in the capture phase, because a view may stop the event on its way up, as the mini
  // window does.
  frameWindow.addEventListener("pointerdown", usePointer, true);
  return () => {
    frameWindow.removeEventListener("keydown", pressed);
    frameWindow.removeEventListener("pointerdown", usePointer, true);
  };
}
