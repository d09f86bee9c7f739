import { MediaError, mayPass } from "./media_error.ts";

/** How long a line or an origin that is gone in mid-play may take to come back. */
const limitMs = 20_000;
const stepMs = 1_500;

/** Null when it is open again, or isn't wanted any more; otherwise why it can't be. */
export async function outlastOutage(
  error: MediaError,
  open: () => Promise<void>,
  isWanted: () => boolean,
): Promise<MediaError | null> {
  const limit = performance.now() + limitMs;
  let latest = error;
  while (mayPass(latest) && performance.now() < limit) {
    await new Promise((resolve) => setTimeout(resolve, stepMs));
    if (!isWanted()) return null;
    try {
      await open();
      return null;
    } catch (failed) {
      if (!(failed instanceof MediaError)) return null;
      latest = failed;
    }
  }
  return latest;
}
