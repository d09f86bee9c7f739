/*
 * Turns the connection changes of a cast session into one dialog and, after a failure, a snack
 * bar. Each change passes through noteChange, which sets the prompt signal that the dialog is
 * given, so a new phase needs no second dialog. Timers delay the opening, limit the wait and end
 * the failure message. The function handed back stops the listening and clears what is on screen,
 * but leaves the receiver connected.
 */
import { signal } from "@preact/signals";
import { isSessionConnected } from "../../cast/models/cast_session_state.ts";
import type { UniversalCastController } from "../../cast/universal/universal_cast_controller.ts";
import { type OverlayHandle, pick, showSnackBar } from "../../ui_kit/index.ts";
import type { CastSessionController } from "../cast_session_controller.ts";
import type { CastConnectionChange } from "../session/cast_statuses.ts";
import { type ConnectionPromptState, showConnectionDialog } from "./connection_dialog.tsx";

const connectLimitMs = 45_000;
const openDelayMs = 140;
const failureMs = 1400;

/** Tells the user how the connection to a receiver goes, until the answered function is called. */
export function followConnection(
  session: CastSessionController,
  receivers: Pick<UniversalCastController, "disconnectCast">,
): () => void {
  const prompt = signal<ConnectionPromptState | null>(null);
  let dialog: OverlayHandle<void> | null = null;
  let opening: ReturnType<typeof setTimeout> | undefined;
  /** Of the present state: each change ends what was planned for the one before. */
  let planned: ReturnType<typeof setTimeout> | undefined;

  // Clearing comes first, so a caller that plans a timer has to do it after this call.
  const show = (next: ConnectionPromptState | null) => {
    clearTimeout(planned);
    prompt.value = next;
  };
  const disconnect = () => {
    receivers.disconnectCast().catch(() => {});
  };
  // The prompt becomes null before the dialog closes; otherwise the closing would still find
  // "connecting" and be taken for a cancel.
  const dismiss = () => {
    show(null);
    dialog?.close();
  };
  const cancel = () => {
    dismiss();
    disconnect();
  };
  const openDialog = () => {
    if (dialog?.isOpen) return;
    const opened = showConnectionDialog(prompt, { cancel, dismiss });
    dialog = opened;
    void opened.result.then(() => {
      // The user went back instead of answering
      if (dialog === opened && prompt.peek()?.phase === "connecting") cancel();
    });
  };
  const fail = (receiverName: string, detail: string) => {
    show({ phase: "failed", receiverName, detail });
    planned = setTimeout(() => {
      dismiss();
      // A session that counts as connected by now is left alone.
      if (!isSessionConnected(session.session.peek())) disconnect();
      const advice = pick("Revisa la red e inténtalo nuevamente.", "Check the network and try again.");
      showSnackBar({ text: `${detail} ${advice}`, bottomInset: session.castBarsBottomInset() });
    }, failureMs);
  };

  const noteChange = ({ connection, previous, receiverName, keepsPreparing }: CastConnectionChange) => {
    const before = prompt.peek();
    const name = receiverName ?? pick("Receptor", "Receiver");
    const wasConnecting = previous === "connecting";
    switch (connection) {
      case "connecting":
        // A repeated report for the same receiver mustn't start the 45 seconds anew.
        if (wasConnecting && before?.phase === "connecting" && before.receiverName === name) return;
        show({ phase: "connecting", receiverName: name });
        planned = setTimeout(() => fail(name, tooLongText()), connectLimitMs);
        clearTimeout(opening);
        // An attempt that fails after 100 ms never opens the dialog: at 140 ms the phase is
        // "failed", and only the snack bar follows.
        opening = setTimeout(() => prompt.peek()?.phase === "connecting" && openDialog(), openDelayMs);
        return;
      case "connected":
        // Without a prompt nobody is waiting for this news.
        if (!before || before.phase === "connected") return;
        show({ phase: "connected", receiverName: name, protocol: session.session.peek().protocol });
        openDialog();
        return;
      case "failed":
        if (keepsPreparing) dismiss();
        else if (before ? before.phase !== "failed" : wasConnecting) fail(name, failedText());
        return;
      case "disconnected":
        // After a reported failure the previous state isn't "connecting", so the message stays
        // until its own timer ends it.
        if (wasConnecting || before?.phase === "connected") dismiss();
        return;
    }
  };

  const stopListening = session.connectionChanges.listen(noteChange);
  return () => {
    stopListening();
    clearTimeout(opening);
    dismiss();
  };
}

function tooLongText(): string {
  return pick("La conexión está tardando demasiado.", "The connection is taking too long.");
}

function failedText(): string {
  return pick("No se pudo establecer la conexión.", "The connection could not be established.");
}
