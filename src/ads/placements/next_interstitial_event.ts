import type { AdEvent, AdEventHub } from "../networks/ad_events.ts";

/** Listens at once. `happened` ends with the first such event of an interstitial, or after the limit. */
export function nextInterstitialEvent(events: AdEventHub, types: readonly AdEvent["type"][] | "any", limitMs: number) {
  const { promise: happened, resolve } = Promise.withResolvers<void>();
  const stopListening = events.listen(({ type, adUnitType }) => {
    if (adUnitType === "interstitial" && (types === "any" || types.includes(type))) cancel();
  });
  const timer = setTimeout(() => cancel(), limitMs);
  function cancel(): void {
    stopListening();
    clearTimeout(timer);
    resolve();
  }
  return { happened, cancel };
}
