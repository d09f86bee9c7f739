/*
 * Draws the controls of the mini window and turns pointer events into moving, resizing or a tap
 * that expands it. A press stores a grip, moves pass on the distance since the last step, and the
 * release either settles the window or marks a tap for the click that follows. The same move and
 * release handlers sit on the window and on its corner, so events from the corner reach them
 * twice. The buttons keep their presses out of all this.
 */
import { useRef } from "preact/hooks";
import { IconButton } from "../../player_kit/controls/icon_button.tsx";
import { CloseIcon, FullscreenIcon, OpenOutsideIcon, PauseIcon, PlayIcon, pick } from "../../ui_kit/index.ts";
import { usePlayer } from "./player_context.ts";

type Grip = { x: number; y: number; resizes: boolean; moved: boolean };

/** The mini window: dragged at its picture, resized at its corner. */
export function MiniControls() {
  const player = usePlayer();
  const { playback } = player;
  // A ref and not state: a drag changes it at a high rate and nothing drawn here depends on it.
  const grip = useRef<Grip | null>(null);
  const isTapped = useRef(false);
  const take = (resizes: boolean) => (event: PointerEvent) => {
    if (event.button !== 0) return;
    // The corner lies inside the window, whose own handler would otherwise replace this grip with
    // one that moves instead of resizing.
    event.stopPropagation();
    // With the capture, moves and the release still arrive when the pointer has left the element.
    (event.currentTarget as HTMLElement).setPointerCapture(event.pointerId);
    // The window moves under the pointer: only the screen stands still
    grip.current = { x: event.screenX, y: event.screenY, resizes, moved: false };
  };
  const move = (event: PointerEvent) => {
    const held = grip.current;
    if (!held) return;
    const [byX, byY] = [event.screenX - held.x, event.screenY - held.y];
    // Under 5 pixels it may still be a tap. The start stays put until then, so after moves to 3
    // and 6 pixels the first step is the full 6; later steps count however small.
    if (!held.moved && Math.hypot(byX, byY) < 5) return;
    // The sign is turned: 20 pixels to the left are passed on as +20.
    if (held.resizes) player.window.resizeMini(-byX);
    else player.window.moveMini(byX, byY);
    // The next distance is measured from here. For an event that bubbles up from the corner the
    // second handler therefore finds a distance of zero.
    grip.current = { ...held, x: event.screenX, y: event.screenY, moved: true };
  };
  const release = (event: PointerEvent) => {
    const held = grip.current;
    // Cleared before the rest, so that a release bubbling up from the corner finds no grip the
    // second time and settles nothing twice.
    grip.current = null;
    if (!held) return;
    if (held.moved) player.window.settleMini();
    else isTapped.current = !held.resizes && event.type === "pointerup";
  };
  /** Not before the click: it would meet whatever shows under the finger by then. */
  const clicked = () => {
    // The click after a drag, on the corner or from a button finds false here, as only an unmoved
    // release on the picture sets it.
    if (isTapped.current) player.ask("expand");
    isTapped.current = false;
  };
  const moves = { onPointerMove: move, onPointerUp: release, onPointerCancel: release };
  const isPlaying = playback.isPlaying.value;
  // A duration of 0 would divide by zero, so the bar stays empty. At 1800000 of 7200000 ms it is
  // scaled to 0.25.
  const progress = playback.durationMs > 0 ? playback.positionMs.value / playback.durationMs : 0;
  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: its buttons do the same for keys
    // biome-ignore lint/a11y/useKeyWithClickEvents: its buttons do the same for keys
    <div class="mini" onPointerDown={take(false)} {...moves} onClick={clicked}>
      <div class="mini__grip" onPointerDown={take(true)} {...moves} />
      <div class="mini__buttons" onPointerDown={(event) => event.stopPropagation()}>
        <IconButton
          icon={FullscreenIcon}
          size={20}
          label={pick("Ampliar", "Expand")}
          press={() => player.ask("expand")}
        />
        <IconButton
          class="mini__play"
          icon={isPlaying ? PauseIcon : PlayIcon}
          size={26}
          label={isPlaying ? pick("Pausa", "Pause") : pick("Reproducir", "Play")}
          press={() => player.togglePlay()}
        />
        {player.pictureInPicture.canShow && (
          <IconButton
            class="mini__out"
            icon={OpenOutsideIcon}
            size={18}
            label={pick("Sobre otras ventanas", "Over other windows")}
            press={() => void player.pictureInPicture.show()}
          />
        )}
        <IconButton
          class="mini__close"
          icon={CloseIcon}
          size={20}
          label={pick("Cerrar", "Close")}
          press={() => void player.close()}
        />
      </div>
      <div class="mini__progress" style={{ transform: `scaleX(${progress})` }} />
    </div>
  );
}
