import { useState } from "preact/hooks";
import { platform } from "../../platform/index.ts";
import { appName } from "../../shared/app_name.ts";
import { errorText } from "../../shared/log.ts";
import { ErrorIcon, PillButton, resolveAppLocale, ShareIcon } from "../../ui_kit/index.ts";
import { shareStartupDiagnostics } from "./startup_log.ts";
import "./startup_failure_screen.css";

/** Stands in place of the application when its start could not go on. */
export function StartupFailureScreen({ error }: { error: unknown }) {
  const [notice, setNotice] = useState("");
  const inSpanish = resolveAppLocale(platform().device.locale) === "es";
  const pick = (spanish: string, english: string) => (inSpanish ? spanish : english);
  const share = async () => {
    try {
      await shareStartupDiagnostics();
    } catch (failure) {
      setNotice(pick("No se pudo compartir: ", "Could not share: ") + errorText(failure));
      setTimeout(() => setNotice(""), 4000);
    }
  };
  return (
    <main class="startup-failure">
      <section class="startup-failure__card" role="alert">
        <ErrorIcon size={60} aria-hidden="true" />
        <h1>{pick(`${appName} no pudo completar el inicio`, `${appName} could not complete startup`)}</h1>
        <p>
          {pick(
            "Tus favoritos, historial y progresos no se eliminaron. Comparte el diagnóstico y vuelve a abrir la aplicación.",
            "Your favorites, history, and progress were not deleted. Share the diagnostics and reopen the app.",
          )}
        </p>
        <p class="startup-failure__error">{errorText(error)}</p>
        <div class="startup-failure__actions">
          <PillButton
            icon={ShareIcon}
            label={pick("Compartir diagnóstico", "Share diagnostics")}
            onTap={() => void share()}
            autofocus
          />
          <PillButton label={pick("Cerrar", "Close")} onTap={() => platform().lifecycle.exit(1)} />
        </div>
        <p role="status">{notice}</p>
      </section>
    </main>
  );
}
