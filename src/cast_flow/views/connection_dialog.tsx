/*
 * Shows a dialog that follows a connection attempt through its phases: connecting, connected or
 * failed. The caller owns the prompt signal and the returned handle; the dialog only renders the
 * signal and reports taps through the two answers. It neither connects nor closes itself here, so
 * closing it is up to the caller.
 */
import type { ReadonlySignal } from "@preact/signals";
import type { CastProtocol } from "../../cast/models/cast_device.ts";
import {
  CancelButton,
  CastIcon,
  ErrorIcon,
  type OverlayHandle,
  PillButton,
  ProgressRing,
  pick,
  showDialog,
  TvIcon,
} from "../../ui_kit/index.ts";
import "./connection_dialog.css";

/**
 * `phase` tells the variants apart: the protocol is known only once connected, and the detail only
 * after a failure.
 */
export type ConnectionPromptState =
  | { readonly phase: "connecting"; readonly receiverName: string }
  | { readonly phase: "connected"; readonly receiverName: string; readonly protocol: CastProtocol }
  | { readonly phase: "failed"; readonly receiverName: string; readonly detail: string };

/**
 * `cancel` is offered while connecting, `dismiss` once connected. A failure has no button.
 */
interface Answers {
  readonly cancel: () => void;
  readonly dismiss: () => void;
}

export function showConnectionDialog(
  prompt: ReadonlySignal<ConnectionPromptState | null>,
  answers: Answers,
): OverlayHandle<void> {
  // Remembers the latest prompt that wasn't null, so the caller may clear the signal while the
  // dialog is still fading out without emptying it.
  let last = prompt.peek();
  return showDialog({
    label: pick("Conexión con el receptor", "Connection to the receiver"),
    dismissible: false,
    maxWidth: 400,
    content: () => {
      // On its way out it shows what it showed last
      last = prompt.value ?? last;
      // Nothing is rendered as long as there has never been a prompt.
      return last && <ConnectionPromptView prompt={last} {...answers} />;
    },
  });
}

function ConnectionPromptView({ prompt, cancel, dismiss }: Answers & { readonly prompt: ConnectionPromptState }) {
  // The phase must be tested first, since the other variants have no `protocol`.
  const showsCastScreen = prompt.phase === "connected" && prompt.protocol === "googleCast";
  // The key on the mark changes with the phase, so Preact builds a new element instead of reusing
  // the old one. The different button keys likewise keep "cancel" from turning into "done" in
  // place, and the new button gets its own autofocus.
  return (
    <div class="connection-prompt" role="status">
      <span key={prompt.phase} class="connection-prompt__mark" data-phase={prompt.phase}>
        {prompt.phase === "connecting" && <ProgressRing size={48} />}
        {prompt.phase === "connected" && <TvIcon size={46} strokeWidth={1.6} aria-hidden="true" />}
        {prompt.phase === "failed" && <ErrorIcon size={46} strokeWidth={1.6} aria-hidden="true" />}
      </span>
      <h2 class="connection-prompt__title">{titleOf(prompt)}</h2>
      {showsCastScreen && <CastScreenPicture />}
      <p class="connection-prompt__text">{textOf(prompt)}</p>
      {prompt.phase === "connecting" && <CancelButton key="cancel" onTap={cancel} />}
      {prompt.phase === "connected" && (
        <PillButton key="done" look="filled" label={pick("Entendido", "Got it")} autofocus onTap={dismiss} />
      )}
    </div>
  );
}

function titleOf({ phase, receiverName }: ConnectionPromptState): string {
  // Covers all phases without a default, so the compiler objects to a new phase that has no title.
  switch (phase) {
    case "connecting":
      return pick(`Conectando a ${receiverName}...`, `Connecting to ${receiverName}...`);
    case "connected":
      return pick(`Conexión iniciada con ${receiverName}`, `Connection started with ${receiverName}`);
    case "failed":
      return pick(`No se pudo conectar a ${receiverName}`, `Could not connect to ${receiverName}`);
  }
}

/**
 * Each early return narrows the type: after the first two only "connected" is left, and with it
 * `protocol` can be read.
 */
function textOf(prompt: ConnectionPromptState): string {
  if (prompt.phase === "failed") return prompt.detail;
  if (prompt.phase === "connecting") {
    return pick("Espera mientras se establece una conexión estable.", "Wait while a stable connection is established.");
  }
  // Other receivers show no screen of their own before a film comes
  if (prompt.protocol !== "googleCast") {
    return pick("Ya puedes elegir qué ver en la TV.", "Now choose what to watch on the TV.");
  }
  return pick(
    "Antes de enviar nada, mira la TV: debe mostrar la pantalla de Cast (fondo gris azulado con el logo abajo, en el centro). Si no la ves, desconecta con el botón de Cast y vuelve a conectar, las veces que haga falta, hasta que aparezca.",
    "Before sending anything, look at your TV: it should show the Cast screen (blue-grey background with the logo at the bottom centre). If you do not see it, disconnect with the Cast button and connect again, as many times as it takes, until it appears.",
  );
}

function CastScreenPicture() {
  return (
    <div class="cast-screen" aria-hidden="true">
      <span class="cast-screen__frame">
        <CastIcon size={22} />
      </span>
      <span class="cast-screen__stand" />
    </div>
  );
}
