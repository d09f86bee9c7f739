import type { Icon } from "../icons.ts";
import { FocusTile } from "./focus_tile.tsx";
import { PillButton } from "./pill_button.tsx";
import { ProgressRing } from "./progress.tsx";

interface ActionButtonProps {
  readonly icon: Icon;
  readonly label: string;
  readonly onTap: () => void;
  /** Only the icon shows then; the label is read out. */
  readonly isTv: boolean;
  /** Shows a progress ring in place of the icon and takes no taps. */
  readonly busy?: boolean;
  readonly viewKey?: string;
}

export function ActionButton({ icon: IconView, label, onTap, isTv, busy, viewKey }: ActionButtonProps) {
  if (!isTv) return <PillButton icon={IconView} label={label} busy={busy} onTap={onTap} viewKey={viewKey} />;
  return (
    <FocusTile
      width={48}
      height={44}
      label={label}
      onTap={() => {
        if (!busy) onTap();
      }}
      viewKey={viewKey}
      class="action-button"
    >
      <span style={{ display: "grid", margin: "auto" }}>
        {busy ? <ProgressRing size={20} /> : <IconView size={22} aria-hidden="true" />}
      </span>
    </FocusTile>
  );
}
