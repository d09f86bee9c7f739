/*
 * Draws the overall progress of a download as a grid of cells filled from the start. The width of
 * the page is measured after layout and sets the number of columns and cells; the progress then
 * decides how many are filled. Until a width is known, no grid is drawn.
 */
import { useLayoutEffect, useRef, useState } from "preact/hooks";
import { pick } from "../../../ui_kit/index.ts";
import { taskProgress } from "../../engine/tasks/task_values.ts";
import type { TorrentDownloadTask } from "../../engine/tasks/torrent_download_task.ts";

/** For a width in logical pixels. */
function pieceGrid(width: number): { readonly columns: number; readonly cells: number } {
  // A width of 360 gives 20 columns and 160 cells; 720 gives 40 columns, whose 320 cells are cut
  // to 240.
  const columns = Math.max(4, Math.floor(width / 18));
  return { columns, cells: Math.min(240, Math.max(40, columns * 8)) };
}

export function PiecesTab({ task }: { readonly task: TorrentDownloadTask }) {
  const page = useRef<HTMLDivElement>(null);
  const [width, setWidth] = useState(0);
  useLayoutEffect(() => {
    // A measured width of 0 keeps the one before, so the grid does not vanish.
    const sizes = new ResizeObserver(() => setWidth((before) => page.current?.clientWidth || before));
    sizes.observe(page.current!);
    return () => sizes.disconnect();
  }, []);
  const progress = taskProgress(task);
  const { columns, cells } = pieceGrid(width);
  // Rounded down, so the last cell fills only at full progress: 0.999 of 160 cells fills 159.
  const filled = Math.floor(progress * cells);
  return (
    <div ref={page} class="task-details__page">
      <h3 class="task-pieces__title">
        {pick("Vista agregada del progreso descargado", "Aggregate downloaded progress")}
      </h3>
      {width > 0 && (
        <div
          class="task-pieces"
          role="img"
          aria-label={`${(progress * 100).toFixed(1)}%`}
          style={{ gridTemplateColumns: `repeat(${columns}, 1fr)` }}
        >
          {Array.from({ length: cells }, (_, place) => (
            <i key={place} data-filled={place < filled || undefined} />
          ))}
        </div>
      )}
      <p class="task-details__note">
        {pick(
          "La bitfield exacta por pieza aún no es expuesta por el motor; esta cuadrícula representa el progreso total sin inventar estados de piezas.",
          "The exact piece bitfield is not exposed yet; this grid represents total progress without fabricating piece states.",
        )}
      </p>
    </div>
  );
}
