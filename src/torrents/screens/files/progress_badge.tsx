/*
 * Draws a progress ring around a small icon.
 */
import { CheckIcon, FileIcon, FolderIcon, ProgressRing, pick } from "../../../ui_kit/index.ts";
import "./progress_badge.css";

interface ProgressBadgeProps {
  /** 0 to 1. */
  readonly value: number;
  /**
   * Wins over the kind of entry: a complete folder shows the check, not the folder. It is given
   * separately and not worked out from the value.
   */
  readonly isComplete: boolean;
  readonly isDirectory: boolean;
}

export function ProgressBadge({ value, isComplete, isDirectory }: ProgressBadgeProps) {
  const BadgeIcon = isComplete ? CheckIcon : isDirectory ? FolderIcon : FileIcon;
  return (
    <span class="progress-badge" data-complete={isComplete || undefined}>
      <ProgressRing value={value} size={38} label={pick("Descargado", "Downloaded")} />
      <BadgeIcon size={16} aria-hidden="true" />
    </span>
  );
}
