import { DownloadIcon, type Gradient, ProgressLine } from "../../../ui_kit/index.ts";
import "./status_card.css";

interface StatusCardProps {
  readonly title: string;
  readonly detail: string;
  readonly note?: string;
  /** 0 to 1; null: it isn't known how far it is. */
  readonly progress?: number | null;
  /** Null: white. */
  readonly gradient?: Gradient | null;
  /** Darkens what is behind. */
  readonly dims?: boolean;
}

/** Tells in the middle of the player what it is busy with; touches go through it. */
export function StatusCard({ title, detail, note, progress = null, gradient, dims = false }: StatusCardProps) {
  const [first, last] = gradient ?? ["#fff", "#fff"];
  return (
    <div class="status-card" data-dims={dims || undefined} style={{ "--accent": first, "--accent-end": last }}>
      <div class="status-card__card" role="status">
        <header>
          <span class="status-card__sign">
            <DownloadIcon size={21} aria-hidden="true" />
          </span>
          <h2>{title}</h2>
        </header>
        <ProgressLine value={progress} label={title} />
        {detail && <p>{detail}</p>}
        {note && <small>{note}</small>}
      </div>
    </div>
  );
}
