/*
 * Builds a dialog with a cancel and a confirm choice on top of `showDialog`. Confirming runs the
 * caller's `onConfirm`, which gets the function that closes the dialog; the dialog stays open
 * until that is called or the user cancels. Both choices are drawn by `Choice`, which picks the
 * control for a TV or for other devices.
 */
import { FocusTile } from "../controls/focus_tile.tsx";
import { PillButton } from "../controls/pill_button.tsx";
import { WarningIcon } from "../icons.ts";
import { pick } from "../texts/app_localizations.ts";
import { showDialog } from "./dialog.tsx";
import type { OverlayHandle } from "./overlay_stack.ts";

export interface ConfirmOptions {
  readonly isTv: boolean;
  /** Given as functions, the texts follow the language while the dialog is open. */
  readonly confirmLabel: string | (() => string);
  readonly message: string | (() => string);
  /** What is confirmed can't be brought back. */
  readonly isDangerous?: boolean;
  /** Closes the dialog itself, when it wants to. A second tap while it runs does nothing. */
  readonly onConfirm: (close: () => void) => unknown;
}

export function showConfirmDialog(options: ConfirmOptions): OverlayHandle<void> {
  const { isTv, confirmLabel, message, isDangerous = false, onConfirm } = options;
  // Belongs to this one dialog and is read only on a tap, so it needs no signal and no render.
  let isRunning = false;
  const confirm = async (close: () => void) => {
    if (isRunning) return;
    isRunning = true;
    // Awaiting covers plain and asynchronous callbacks alike. The flag falls even after a failure,
    // so the user can try again in the open dialog.
    try {
      await onConfirm(close);
    } finally {
      isRunning = false;
    }
  };
  return showDialog({
    icon: WarningIcon,
    title: () => pick("Confirmar", "Confirm"),
    content: () => textOf(message),
    // Cancelling doesn't look at `isRunning`: it closes the dialog, but an `onConfirm` under way
    // runs on.
    actions: ({ close }) => [
      <Choice key="cancel" isTv={isTv} label={pick("Cancelar", "Cancel")} onTap={() => close()} />,
      <Choice
        key="confirm"
        isTv={isTv}
        label={textOf(confirmLabel)}
        onTap={() => void confirm(() => close())}
        look={isDangerous ? "danger" : "filled"}
      />,
    ],
  });
}

function textOf(text: string | (() => string)): string {
  return typeof text === "function" ? text() : text;
}

interface ChoiceProps {
  readonly isTv: boolean;
  readonly label: string;
  readonly onTap: () => void;
  readonly look?: "filled" | "danger";
}

function Choice({ isTv, label, onTap, look }: ChoiceProps) {
  // `look` counts only here; the TV tile has the same background for both choices.
  if (!isTv) return <PillButton look={look ?? "plain"} label={label} onTap={onTap} />;
  return (
    <FocusTile width="auto" height={48} onTap={onTap} background="var(--color-surface-container-highest)">
      <strong style={{ padding: "0 20px" }}>{label}</strong>
    </FocusTile>
  );
}
