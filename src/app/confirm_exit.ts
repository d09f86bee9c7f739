import { platform } from "../platform/index.ts";
import { find } from "../services/registry.ts";
import { type OverlayHandle, pick, showConfirmDialog } from "../ui_kit/index.ts";

let question: OverlayHandle<void> | null = null;

const wait = (ms: number) => new Promise((waited) => setTimeout(waited, ms));

/** Asks whether to leave the application, or takes the question back. Always false: the page itself never closes. */
export function confirmExit(): false {
  if (question?.isOpen) {
    question.close();
    return false;
  }
  question = showConfirmDialog({
    isTv: find("appStateController").isTv,
    message: () => pick("¿Salir de la aplicación?", "Exit application?"),
    confirmLabel: () => pick("Sí, salir", "Yes, exit"),
    async onConfirm(close) {
      // The button's own answer to the press is seen first.
      await wait(100);
      close();
      await wait(200);
      await platform().lifecycle.requestExit();
    },
  });
  return false;
}
