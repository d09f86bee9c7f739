import { pick } from "../texts/app_localizations.ts";
import { PillButton } from "./pill_button.tsx";

interface CancelButtonProps {
  readonly disabled?: boolean;
  readonly onTap: () => void;
}

/** Leaves a dialog or a sheet without doing what it offers. */
export function CancelButton({ disabled, onTap }: CancelButtonProps) {
  return <PillButton look="plain" label={pick("Cancelar", "Cancel")} disabled={disabled} onTap={() => onTap()} />;
}
