import type { Icon } from "../icons.ts";
import { FocusTile } from "./focus_tile.tsx";
import { PillButton } from "./pill_button.tsx";

interface ActionButtonProps {
  readonly icon: Icon;
  readonly label: string;
  readonly onTap: () => void;
  /** Only the icon shows then; the label is read out. */
  readonly isTv: boolean;
  readonly viewKey?: string;
}

export function ActionButton({ icon: IconView, label, onTap, isTv, viewKey }: ActionButtonProps) {
  if (!isTv) return <PillButton icon={IconView} label={label} onTap={onTap} viewKey={viewKey} />;
  return (
    <FocusTile width={48} height={44} label={label} onTap={onTap} viewKey={viewKey} class="action-button">
      <IconView size={22} style={{ margin: "auto" }} aria-hidden="true" />
    </FocusTile>
  );
}
