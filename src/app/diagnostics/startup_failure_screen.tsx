/*
 * Tells the user that the start failed, shows the reason, and offers to share the diagnostics log
 * or to end the application. A failure of the sharing itself comes back as a notice on the same
 * card, while the original error stays in view.
 */
import { useState } from "preact/hooks";
import { platform } from "../../platform/index.ts";
import { appName } from "../../shared/app_name.ts";
import { ErrorIcon, PillButton, pickForDevice as pick, reasonText, ShareIcon } from "../../ui_kit/index.ts";
import { StandaloneScreen } from "./standalone_screen.tsx";
import { shareStartupDiagnostics } from "./startup_log.ts";

/** Stands in place of the application when its start could not go on. */
export function StartupFailureScreen({ error }: { error: unknown }) {
  const [notice, setNotice] = useState("");
  const share = async () => {
    // The button drops the promise of share, so a failure has to be caught here; otherwise it
    // would become an unhandled rejection. An empty log also ends up here, because
    // shareStartupDiagnostics throws for it.
    try {
      await shareStartupDiagnostics();
    } catch (failure) {
      setNotice(pick("No se pudo compartir: ", "Could not share: ") + reasonText(failure));
      // After four seconds only the text goes; StandaloneScreen keeps its status line in the page
      // for the next notice.
      setTimeout(() => setNotice(""), 4000);
    }
  };
  return (
    <StandaloneScreen
      icon={<ErrorIcon size={60} aria-hidden="true" />}
      title={pick(`${appName} no pudo completar el inicio`, `${appName} could not complete startup`)}
      notice={notice}
      actions={
        <>
          <PillButton
            look="filled"
            icon={ShareIcon}
            label={pick("Compartir diagnóstico", "Share diagnostics")}
            onTap={() => void share()}
          />
          <PillButton label={pick("Cerrar", "Close")} onTap={() => platform().lifecycle.exit(1)} />
        </>
      }
    >
      <p>
        {pick(
          "Tus favoritos, historial y progresos no se eliminaron. Comparte el diagnóstico y vuelve a abrir la aplicación.",
          "Your favorites, history, and progress were not deleted. Share the diagnostics and reopen the app.",
        )}
      </p>
      <p class="standalone-screen__error">{reasonText(error)}</p>
    </StandaloneScreen>
  );
}
