import { ProgressRing } from "../../ui_kit/index.ts";
import "./status_card.css";

interface StatusCardProps {
  readonly title: string;
  readonly detail: string;
  /** Darkens what is behind. */
  readonly dims?: boolean;
}

/** Tells in the middle of the player what it is busy with; touches go through it. */
export function StatusCard({ title, detail, dims = false }: StatusCardProps) {
  return (
    <div class="status-card" data-dims={dims || undefined}>
      <div class="status-card__card" role="status">
        <ProgressRing size={32} />
        <h2>{title}</h2>
        <p>{detail}</p>
      </div>
    </div>
  );
}
