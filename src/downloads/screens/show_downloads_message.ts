import { showSnackBar } from "../../ui_kit/index.ts";

/** Takes the place of the message that shows. */
export function showDownloadsMessage(text: string): void {
  showSnackBar({ text, durationMs: 4000 });
}
