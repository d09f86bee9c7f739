/*
 * Builds the list of banner units to try, in the order of the given networks. A network adds up to
 * two candidates, the native one first, and ids that are blank or look like template text add
 * none.
 */
import type { AdNetwork } from "../networks/ad_events.ts";
import type { AdIdProvider } from "../networks/ad_ids.ts";

export interface BannerCandidate {
  readonly network: AdNetwork;
  /** Drawn in the application's own look. */
  readonly isNative: boolean;
  readonly adUnitId: string;
}

/** False for what templates of a configuration leave to be filled in. */
function isUsableAdUnitId(id: string | null): id is string {
  const wanted = id?.trim().toUpperCase() ?? "";
  // Contains "YOUR_" and would fail the test below, so this exception has to come first.
  if (wanted === "IMG_16_9_APP_INSTALL#YOUR_PLACEMENT_ID") return true;
  return wanted !== "" && !wanted.includes("YOUR_") && !/^(ANDROID|IOS)_/.test(wanted);
}

export function buildBannerCandidates(
  ids: AdIdProvider,
  preferNative: boolean,
  networks: readonly AdNetwork[],
): BannerCandidate[] {
  return networks.flatMap((network) => {
    const { nativeId = null, bannerId = null } = ids.idsFor(network) ?? {};
    const candidates: BannerCandidate[] = [];
    // A usable native id of another network is ignored, whatever `preferNative` says.
    if (preferNative && network === "appLovin" && isUsableAdUnitId(nativeId)) {
      candidates.push({ network, isNative: true, adUnitId: nativeId });
    }
    if (isUsableAdUnitId(bannerId)) candidates.push({ network, isNative: false, adUnitId: bannerId });
    return candidates;
  });
}
