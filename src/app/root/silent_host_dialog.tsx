import type { ReadonlySignal } from "@preact/signals";
import { appName } from "../../shared/app_name.ts";
import { type OverlayHandle, PillButton, pick, showAbovePage, showDialog, WifiOffIcon } from "../../ui_kit/index.ts";

/** Says so while the host doesn't answer. The application stays as it is, and goes on once the host does. */
export function tellOfSilence(isSilent: ReadonlySignal<boolean>): void {
  let dialog: OverlayHandle<void> | null = null;
  isSilent.subscribe((silent) => {
    if (silent) {
      dialog = showSilence();
      void dialog.result.then(raiseDialogs());
    } else dialog?.close();
  });
}

/** Above a film in full screen, too, which lies over the page. */
function raiseDialogs(): () => void {
  const floor = document.body.appendChild(document.createElement("div"));
  floor.style.display = "none";
  const lower = showAbovePage(floor);
  return () => {
    lower();
    floor.remove();
  };
}

const showSilence = () =>
  showDialog({
    icon: WifiOffIcon,
    title: () => pick("Se perdió la conexión", "The connection was lost"),
    content: () => (
      <p>
        {pick(
          `Comprueba que ${appName} sigue en marcha en el equipo que lo ejecuta. En cuanto responda, todo continúa donde estaba.`,
          `Make sure that ${appName} is still running on its computer. Once it answers, everything goes on where it was.`,
        )}
      </p>
    ),
    actions: (dialog) => <PillButton look="filled" label={pick("Entendido", "Got it")} onTap={() => dialog.close()} />,
  });
