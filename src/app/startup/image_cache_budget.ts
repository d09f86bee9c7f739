/*
 * Chooses one of three fixed budgets for decoded pictures, by the kind of device and its memory. A
 * television gets the smallest one without a look at its RAM.
 */
import { platform } from "../../platform/index.ts";
import { errorText, log } from "../../shared/log.ts";

export interface ImageCacheBudget {
  readonly entries: number;
  readonly bytes: number;
}

const large: ImageCacheBudget = { entries: 250, bytes: 33_554_432 };
const small: ImageCacheBudget = { entries: 128, bytes: 16_777_216 };
const television: ImageCacheBudget = { entries: 24, bytes: 10_485_760 };

/** How many decoded pictures the device can keep. Never fails. */
export function configureImageCache(isTv: boolean): ImageCacheBudget {
  if (isTv) return television;
  try {
    const { isLowRam, ramMegabytes } = platform().device;
    // Written as a negation so that NaN and a missing value are caught along with 0. The throw
    // lands in the catch below, which gives the large budget.
    if (!(ramMegabytes > 0)) throw new Error("the device doesn't say");
    // At 2999 MB this gives 128 entries and 16 MB, at 3000 MB 250 entries and 32 MB. The low-RAM
    // flag gives the small budget whatever the size.
    const budget = isLowRam || ramMegabytes < 3000 ? small : large;
    const device = `${ramMegabytes} MB RAM${isLowRam ? " (low-RAM device)" : ""}`;
    log(`ImageCache budget: ${device} -> ${budget.bytes / 1_048_576} MB / ${budget.entries} entries`);
    return budget;
  } catch (error) {
    log(`ImageCache budget: RAM unavailable (${errorText(error)}); using fallback.`);
    return large;
  }
}
