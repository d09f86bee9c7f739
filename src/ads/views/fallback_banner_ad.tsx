/*
 * Shows one banner, found by trying the candidates one after another until a creative arrives. An
 * effect runs the search and puts the result into state; an attempt that fails or takes too long
 * becomes null, which moves the search on to the next candidate.
 */
import { useEffect, useState } from "preact/hooks";
import { platform } from "../../platform/index.ts";
import type { AdCreative } from "../../shared/channels/ads.ts";
import { errorText, log } from "../../shared/log.ts";
import { AppImage, PillButton } from "../../ui_kit/index.ts";
import type { AdsMediator } from "../mediator/ads_mediator.ts";
import type { AdNetwork } from "../networks/ad_events.ts";
import { within } from "../within.ts";
import { AdBadge } from "./ad_badge.tsx";
import { AdChoices } from "./ad_choices.tsx";
import { type BannerCandidate, buildBannerCandidates } from "./banner_candidates.ts";
import { hostAdSdk } from "./host_ad_sdk.ts";
import "./fallback_banner_ad.css";

const timeoutMs = 15_000;

interface FallbackBannerAdProps {
  readonly mediator: AdsMediator;
  readonly networks: readonly AdNetwork[];
  readonly preferNative: boolean;
}

/** The banner of the first network that has one; takes no room until then. */
export function FallbackBannerAd({ mediator, networks, preferNative }: FallbackBannerAdProps) {
  const [chosen, setChosen] = useState<{ candidate: BannerCandidate; creative: AdCreative } | null>(null);
  // Depends on the joined names of the networks, so a new array with the same names in the same
  // order doesn't start another search.
  useEffect(() => {
    const gone = new AbortController();
    // Takes down the banner of the former properties while the new search runs.
    setChosen(null);
    const candidates = mediator.ids ? buildBannerCandidates(mediator.ids, preferNative, networks) : [];
    void (async () => {
      for (const candidate of candidates) {
        const creative = await creativeOf(mediator, candidate);
        // The component may have gone or got other properties during the wait. Without this check
        // an old search could overwrite the result of a newer one. The abort doesn't stop a load
        // in progress; it only makes its result count for nothing.
        if (gone.signal.aborted) return;
        if (creative) return setChosen({ candidate, creative });
      }
    })();
    return () => gone.abort();
  }, [mediator, networks.join(), preferNative]);
  if (!chosen) return null;
  const { title, text, action, address, icon, choices } = chosen.creative;
  const { isNative } = chosen.candidate;
  return (
    <aside class={`banner-ad ${isNative ? "banner-ad--native" : ""}`}>
      {isNative && icon && <AppImage class="banner-ad__icon" src={icon} decodeWidth={52} />}
      <div class="banner-ad__texts">
        <p class="banner-ad__title">
          <AdBadge /> {title}
        </p>
        {isNative && <p class="banner-ad__text">{text}</p>}
      </div>
      {action && address && (
        <PillButton small look="filled" label={action} onTap={() => void platform().sharing.openOutside(address)} />
      )}
      {isNative && <AdChoices address={choices} />}
    </aside>
  );
}

/** Null when this network has none in time. */
async function creativeOf(mediator: AdsMediator, candidate: BannerCandidate): Promise<AdCreative | null> {
  const name = candidate.network + (candidate.isNative ? " (native)" : "");
  log(`Trying the banner of ${name}.`);
  try {
    // The limit covers initialising and loading together and starts afresh for each candidate, so
    // three that all hang take about 45 s.
    const creative = await within(timeoutMs, load(mediator, candidate), "timeout of 15 s");
    log(`Banner chosen: ${name}.`);
    return creative;
  } catch (error) {
    log(`${name} failed: ${errorText(error)}. Trying the next one.`);
    return null;
  }
}

/**
 * Both ways need the network initialised first. A native ad then comes straight from the host SDK,
 * any other from a unit of the mediator, which has to finish loading before `show` is asked for
 * the creative.
 */
async function load(mediator: AdsMediator, { network, isNative, adUnitId }: BannerCandidate): Promise<AdCreative> {
  await mediator.ensureNetworkInitialized(network);
  if (isNative) return hostAdSdk.load(adUnitId);
  const unit = mediator.createBannerUnit(network);
  await unit?.load();
  const creative = unit?.show();
  // Covers both a network without a banner unit and a unit with nothing to show; `creativeOf`
  // catches the error and the search goes on.
  if (!creative) throw new Error("adFailedToLoad");
  return creative;
}
