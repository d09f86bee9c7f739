/*
 * The buttons that the overlays share: a filled one that asks for the focus, and an outlined one
 * whose label, icon and focus the caller sets.
 */
import { type Icon, PillButton, pick, RefreshIcon } from "../../../ui_kit/index.ts";

export function RetryAllButton({ onTap }: { readonly onTap: () => void }) {
  return (
    <PillButton
      class="retry-all-button"
      look="filled"
      icon={RefreshIcon}
      label={pick("Reintentar todas", "Retry all")}
      autofocus
      onTap={onTap}
    />
  );
}

interface OverlayPillButtonProps {
  readonly label: string;
  readonly icon: Icon;
  readonly onTap: () => void;
  readonly autofocus?: boolean;
}

export function OverlayPillButton(props: OverlayPillButtonProps) {
  return <PillButton look="outlined" {...props} />;
}
