/*
 * Runs a task and a dialog side by side, and whichever ends first decides the result. The end of
 * the task closes the dialog just as the cancel button does, so a flag tells the two apart
 * afterwards.
 */
import { signal as observable } from "@preact/signals";
import { CancelButton, type DialogOptions, ProgressLine, showDialog } from "../../ui_kit/index.ts";
import "./work_dialog.css";

interface WorkDialogOptions<T> extends Pick<DialogOptions<T>, "title" | "colors"> {
  /** `onProgress` takes a fraction from 0 to 1. */
  readonly work: (signal: AbortSignal, onProgress: (fraction: number) => void) => Promise<T>;
}

/** Shows how far something is that takes a while. Null: the viewer cancelled it. Fails as the work does. */
export async function workInDialog<T>({ title, colors, work }: WorkDialogOptions<T>): Promise<T | null> {
  const progress = observable(0);
  const cancelled = new AbortController();
  const dialog = showDialog<void>({
    title,
    maxWidth: 360,
    colors,
    dismissible: false,
    // At 0 the line gets null instead of a number. The percentage is clamped, so 0.426 reads 43%
    // and 1.2 reads 100%.
    content: () => (
      <div class="work-progress">
        <ProgressLine value={progress.value > 0 ? progress.value : null} />
        <span>{`${Math.round(Math.min(1, Math.max(0, progress.value)) * 100)}%`}</span>
      </div>
    ),
    actions: ({ close }) => <CancelButton onTap={() => close()} />,
  });
  let isDone = false;
  const result = work(cancelled.signal, (fraction) => {
    progress.value = fraction;
  }).finally(() => {
    isDone = true;
    dialog.close();
  });
  // After a cancel nobody awaits the result, and a late rejection would be reported as unhandled.
  // Failures before that still reach the caller through the return below.
  result.catch(() => {});
  await dialog.result;
  if (isDone) return result;
  cancelled.abort();
  return null;
}
