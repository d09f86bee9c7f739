/*
 * Joins the shared key handling to this player: it adds the player's own shortcuts, says when keys
 * count and what going back means, and keeps data-input at "keys" or "pointer". Its own two
 * listeners only note which of them was used, while listenToKeys acts on the keys. The function it
 * returns undoes all three and has to be called when the view goes.
 */
import { listenToKeys } from "../../player_kit/controls/keys.ts";
import type { NativePlayer } from "../native_player.ts";
import { speeds } from "../playback/native_playback.ts";

/** Keyboard and remote control. Focus is only shown while they are in use. */
export function listenToPlayerKeys(frameWindow: Window, root: HTMLElement, player: NativePlayer): () => void {
  const { dataset } = frameWindow.document.documentElement;
  const { bars, playback, levels } = player;

  const changeSpeed = (by: number) => {
    // The search takes the first speed that isn't below the current one, so the list must rise.
    // The clamp then makes a step beyond either end stay on the last or first speed.
    const at = speeds.findIndex((speed) => speed >= playback.speed.value);
    const speed = speeds[Math.min(speeds.length - 1, Math.max(0, at + by))]!;
    playback.setSpeed(speed);
    player.announced.showMessage(`${speed}×`);
  };

  const useKeys = ({ key }: KeyboardEvent) => {
    // Letters and digits don't count, so a shortcut typed by someone with a mouse doesn't bring up
    // the focus ring.
    if (/^(Arrow|Tab$|Enter$)/.test(key)) dataset.input = "keys";
  };
  const usePointer = () => {
    dataset.input = "pointer";
  };
  // A television starts with keys, before anything was pressed.
  dataset.input = dataset.device === "tv" ? "keys" : "pointer";
  // The capture phase lets these two see events that a handler further in stops.
  frameWindow.addEventListener("keydown", useKeys, true);
  frameWindow.addEventListener("pointerdown", usePointer, true);
  const stopKeys = listenToKeys({
    window: frameWindow,
    root,
    player,
    keepsFocus: true,
    // In the mini window the keys are left to the page.
    hasKeys: () => player.window.place.value === "full",
    goBack() {
      player.goBack({ hidesBars: true });
      return true;
    },
    shortcuts: {
      MediaStop: () => player.ask("back"),
      MediaTrackPrevious: () => player.stepEpisode(-1),
      MediaTrackNext: () => player.stepEpisode(1),
      p: () => player.stepEpisode(-1),
      n: () => player.stepEpisode(1),
      // Volume steps may overshoot, since set limits them: 0.98 + 0.05 ends at 1.
      m: () => levels.toggleMute(),
      "+": () => levels.set("volume", levels.volume.value + 0.05),
      "-": () => levels.set("volume", levels.volume.value - 0.05),
      f: () => player.window.fullscreen.toggle(),
      i: () => player.ask("minimize"),
      c: () => bars.open("subtitles"),
      s: () => bars.open("subtitles"),
      a: () => bars.open("audio"),
      "<": () => changeSpeed(-1),
      ">": () => changeSpeed(1),
    },
  });
  return () => {
    stopKeys();
    // Removal works only with the same function and the same capture flag as above.
    frameWindow.removeEventListener("keydown", useKeys, true);
    frameWindow.removeEventListener("pointerdown", usePointer, true);
  };
}
