import type { ConnectionEnd } from "../../platform/page/connection.ts";
import { appName } from "../../shared/app_name.ts";
import "../diagnostics/startup_failure_screen.css";

/** The host serves one page at a time, and may be stopped while a page is open. */
export function ConnectionEndScreen({ end }: { end: ConnectionEnd }) {
  const inSpanish = /^es\b/i.test(document.documentElement.lang);
  const [title, button] = inSpanish
    ? end === "replaced"
      ? [`${appName} está abierto en otra ventana`, "Continuar aquí"]
      : [`${appName} se ha cerrado`, "Reintentar"]
    : end === "replaced"
      ? [`${appName} is open in another window`, "Continue here"]
      : [`${appName} has been closed`, "Try again"];
  return (
    <main class="startup-failure" data-connection={end}>
      <section class="startup-failure__card">
        <h1>{title}</h1>
        {/* biome-ignore lint/a11y/noAutofocus: it is the only thing on the screen */}
        <button type="button" autoFocus onClick={() => location.reload()}>
          {button}
        </button>
      </section>
    </main>
  );
}
