/*
 * Tells the user why the page no longer works, or why it never started, and offers a way back
 * where there is one. The reason selects the icon and the texts from tables, and the button tries
 * to reopen the page. If that fails, a notice appears and the button stays for another try.
 */
import { useState } from "preact/hooks";
import { type ConnectionEnd, reopenPage } from "../../browser_platform/connection.ts";
import { appName } from "../../shared/app_name.ts";
import { CheckCircleIcon, ErrorIcon, type Icon, OpenOutsideIcon, PillButton, WifiOffIcon } from "../../ui_kit/index.ts";
import { StandaloneScreen } from "../diagnostics/standalone_screen.tsx";

/** "failed": the start broke off while the host was there. */
type PageEnd = ConnectionEnd | "failed";

/** The host serves one page at a time, and may be stopped while a page is open. */
export function ConnectionEndScreen({ end }: { end: PageEnd }) {
  const [isUnreachable, setUnreachable] = useState(false);
  // The language comes from the document's `lang` attribute, so this screen needs no service, not
  // even after a failed start. Any value but exactly "es" gives English.
  const inSpanish = document.documentElement.lang === "es";
  const EndIcon = icons[end];
  const { title, explanation, button } = (inSpanish ? spanish : english)[end];
  const unreachable = inSpanish ? `${appName} todavía no responde.` : `${appName} doesn't answer yet.`;
  // Takes the old notice away before the attempt, so a second failure shows it anew instead of
  // leaving the screen unchanged. It stays away when `reopenPage` resolves to true.
  const retry = async () => {
    setUnreachable(false);
    setUnreachable(!(await reopenPage()));
  };
  return (
    <StandaloneScreen
      icon={<EndIcon size={60} aria-hidden="true" />}
      title={title}
      notice={isUnreachable ? unreachable : ""}
      actions={button && <PillButton look="filled" label={button} onTap={() => void retry()} />}
    >
      <p>{explanation}</p>
    </StandaloneScreen>
  );
}

/**
 * Being a full record over `PageEnd`, this table and both text tables stop compiling when a new
 * reason has no entry.
 */
const icons: Readonly<Record<PageEnd, Icon>> = {
  failed: ErrorIcon,
  replaced: OpenOutsideIcon,
  lost: WifiOffIcon,
  left: CheckCircleIcon,
};

interface EndTexts {
  readonly title: string;
  readonly explanation: string;
  /** Opens the application again. */
  readonly button?: string;
}

/**
 * Only `left` has no button: the application was closed, so the screen offers no retry and
 * `actions` stays undefined.
 */
const spanish: Readonly<Record<PageEnd, EndTexts>> = {
  failed: {
    title: `${appName} no pudo completar el inicio`,
    explanation: `Vuelve a intentarlo. Si no sirve, abre ${appName} en otro navegador.`,
    button: "Reintentar",
  },
  replaced: {
    title: `${appName} está abierto en otra ventana`,
    explanation: "Solo se puede usar en una a la vez.",
    button: "Continuar aquí",
  },
  lost: {
    title: "Se perdió la conexión",
    explanation: `Comprueba que ${appName} sigue en marcha en el equipo que lo ejecuta.`,
    button: "Reintentar",
  },
  left: { title: `${appName} se ha cerrado`, explanation: "Ya puedes cerrar esta pestaña." },
};

const english: Readonly<Record<PageEnd, EndTexts>> = {
  failed: {
    title: `${appName} could not complete startup`,
    explanation: `Try again. If that doesn't help, open ${appName} in another browser.`,
    button: "Try again",
  },
  replaced: {
    title: `${appName} is open in another window`,
    explanation: "It can be used in one at a time.",
    button: "Continue here",
  },
  lost: {
    title: "The connection was lost",
    explanation: `Make sure that ${appName} is still running on its computer.`,
    button: "Try again",
  },
  left: { title: `${appName} has been closed`, explanation: "You can close this tab now." },
};
