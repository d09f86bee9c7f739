import type { LineWatch } from "../../shared/line_watch.ts";
import { MediaError, mayPass } from "./media_error.ts";

/** How long an origin that is gone in mid-play may take to come back. */
const limitMs = 20_000;
const stepMs = 1_500;

export type Outage = {
  error: MediaError;
  line: LineWatch;
  /** Of the medium. */
  address: string;
  open(): Promise<void>;
  /** It was the line that was gone. */
  onLineBack(): void;
  /** Aborted when the medium isn't wanted any more. */
  signal: AbortSignal;
};

/** Null when it is open again, or isn't wanted any more; otherwise why it can't be. */
export async function outlastOutage({
  error,
  line,
  address,
  open,
  onLineBack,
  signal,
}: Outage): Promise<MediaError | null> {
  let limit = performance.now() + limitMs;
  for (let latest = error; ; ) {
    if (await line.isGone(address)) {
      await line.back(signal).catch(() => {});
      onLineBack();
      limit = performance.now() + limitMs;
    } else if (!mayPass(latest) || performance.now() >= limit) return latest;
    else await new Promise((resolve) => setTimeout(resolve, stepMs));
    if (signal.aborted) return null;
    try {
      await open();
      return null;
    } catch (failed) {
      if (!(failed instanceof MediaError)) return null;
      latest = failed;
    }
  }
}
