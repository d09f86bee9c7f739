/*
 * Gives a title and advice for a browser fault, each in Spanish and English for pick to choose
 * from. Only a missing browser has words of its own, since installing one helps; every other code,
 * such as "invalid", shares the general text.
 */
import type { BrowserFault } from "../../shared/browser_service.ts";
import { pick } from "../../ui_kit/index.ts";

/** What the user can do about a page that doesn't show. */
export function browserFaultTexts(code: BrowserFault): { readonly title: string; readonly text: string } {
  if (code === "browser_missing") {
    return {
      title: pick("Falta un navegador", "A browser is missing"),
      text: pick(
        "Instala Chromium, Chrome o Edge en el equipo donde funciona Lumora para ver aquí esta página.",
        "Install Chromium, Chrome or Edge on the computer that runs Lumora to see this page here.",
      ),
    };
  }
  return {
    title: pick("No se pudo abrir la página", "The page couldn't be opened"),
    text: pick(
      "Puede que el sitio no responda. Vuelve a intentarlo o ábrela en otra pestaña.",
      "The site may not be answering. Try again, or open it in another tab.",
    ),
  };
}
