import { pick } from "../../ui_kit/index.ts";
import "./reveal_controls.css";

/** In place of hidden bars, for who has the screen read aloud. The player's keys bring the bars back. */
export function RevealControls() {
  return (
    <button type="button" class="reveal-controls" data-focus-skip>
      {pick("Mostrar los controles", "Show the controls")}
    </button>
  );
}
