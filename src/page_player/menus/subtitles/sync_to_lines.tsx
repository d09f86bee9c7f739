/*
 * Fits subtitles to the film by letting the viewer tap the line being heard. pickSubtitleLine
 * pauses the film and pairs the start of the line with the film's position. One pair gives a
 * shift; two pairs give a shift and a speed. The first of two is kept by the controller as
 * pendingSyncPoint, so the viewer can seek elsewhere before syncWithTwoLines is called a second
 * time.
 */
import { SubtitleCueList } from "../../../player_kit/subtitles/cue_list/subtitle_cue_list.tsx";
import { computeTwoPointSync } from "../../../player_kit/subtitles/two_point_sync.ts";
import { errorText, log } from "../../../shared/log.ts";
import type { SyncPoint } from "../../../shared/subtitles/subtitle_sync.ts";
import { CancelButton, PillButton, pick } from "../../../ui_kit/index.ts";
import type { TarvixController } from "../../controller/tarvix_controller.ts";
import { showPlayerDialog } from "./player_dialog.tsx";

/** The line that the viewer hears shows at this very moment from now on. */
export async function syncToLine(controller: TarvixController): Promise<void> {
  const point = await pickSubtitleLine(controller, pick("Sincronizar con una línea", "Sync to a line"));
  // A line that starts at 60000 and is heard at 62500 gives an offset of 2500. Any earlier speed
  // factor is replaced by 1.
  if (point) controller.setSubtitleSync(point.position - point.line, 1);
}

/** Two lines far apart also tell how fast the subtitles have to run. */
export async function syncWithTwoLines(controller: TarvixController): Promise<void> {
  // Tells the two rounds apart: null means that this call asks for the first point.
  const first = controller.state.pendingSyncPoint.peek();
  const title = first
    ? pick("Sincronizar: 2.º punto", "Sync: second point")
    : pick("Sincronizar: 1.er punto", "Sync: first point");
  const point = await pickSubtitleLine(controller, title);
  // Leaving the dialog changes nothing, so a first point that was kept goes on waiting.
  if (!point) return;
  const sync = first && computeTwoPointSync(first, point);
  if (sync) {
    controller.setSubtitleSync(sync.offset, sync.speedFactor);
    return;
  }
  // An unusable second point is not kept and does not replace the first, so another second point
  // can be tried.
  if (!first) controller.keepSyncPoint(point);
  await showSyncMessage(controller, first ? unusablePoints() : firstPointKept());
}

/** Null: none was tapped. The film waits meanwhile. */
async function pickSubtitleLine(controller: TarvixController, title: string): Promise<SyncPoint | null> {
  const { subtitleCues, subtitleOffset, subtitleSpeedFactor, videoController } = controller.state;
  const cues = subtitleCues.peek();
  const player = videoController.peek();
  if (cues.length === 0 || !player) return null;
  // Noted before the pause, because only a film that was playing may go on afterwards.
  const wasPlaying = player.value.peek().isPlaying;
  try {
    if (wasPlaying) await controller.pause();
    // Asked after the pause, so that the position no longer moves while the viewer chooses. If the
    // player cannot tell it, the position on display is used.
    const position = (await player.position().catch(() => null)) ?? controller.displayValue.peek().position;
    if (controller.isDisposed) return null;
    const line = await showPlayerDialog<number>(controller, {
      title,
      maxWidth: 608,
      content: (dialog) => (
        <SubtitleCueList
          cues={cues}
          position={position}
          sync={{ offset: subtitleOffset.peek(), speedFactor: subtitleSpeedFactor.peek() }}
          prompt={pick("Toca la línea que estás escuchando ahora.", "Tap the line you are hearing right now.")}
          onSelected={(start) => dialog.close(start)}
        />
      ),
      actions: (dialog) => <CancelButton onTap={() => dialog.close()} />,
    });
    // Lines of a subtitle that shows no more tell nothing
    return line === null || controller.isDisposed || cues !== subtitleCues.peek() ? null : { line, position };
  } finally {
    // Runs for each way out, cancelling and errors included. Playing is not awaited, so a film
    // that fails to go on is only logged and the picked point still counts.
    if (wasPlaying && !controller.isDisposed) {
      controller.play().catch((error) => log(`The film did not go on: ${errorText(error)}`));
    }
  }
}

export async function showSyncMessage(controller: TarvixController, text: string): Promise<void> {
  if (controller.isDisposed) return;
  await showPlayerDialog(controller, {
    label: controller.state.translations.peek().synchronizationText,
    content: () => text,
    actions: (dialog) => (
      <PillButton look="filled" label={pick("Aceptar", "OK")} autofocus onTap={() => dialog.close()} />
    ),
  });
}

/**
 * Quotes the label of the button in SyncActions, so the two have to change together. It asks for a
 * minute, more than the 30 s that unusablePoints names as the least.
 */
function firstPointKept(): string {
  return pick(
    "Primer punto guardado. Avanza o retrocede al menos 1 minuto, hasta otra frase, y pulsa «Fijar 2.º punto».",
    "First point saved. Seek at least 1 minute away, to another line, and press “Set 2nd point”.",
  );
}

function unusablePoints(): string {
  return pick(
    "Esos dos puntos no sirven: tienen que estar separados al menos 30 s y corresponder a frases distintas que escuchaste en cada momento. Vuelve a intentarlo.",
    "Those two points cannot be used: they must be at least 30 s apart and match what you heard at each place. Try again.",
  );
}
