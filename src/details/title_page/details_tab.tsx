/*
 * Stacks the header, cast, collection banner, episodes and an advertisement, all driven by the
 * signals of the one details controller. The upper blocks sit in SmoothHeight, so cast or banner
 * arriving late slide the episodes down instead of making them jump.
 */
import { BannerAdSlot } from "../../ads/banner_ad_slot.tsx";
import { engineConfiguration } from "../../content_engine/startup/engine_configuration.ts";
import { ProgressRing } from "../../ui_kit/index.ts";
import { EpisodesBelow } from "../seasons/episodes_below.tsx";
import { SeriesSeasons } from "../seasons/series_seasons.tsx";
import { ActorCreditsRow } from "../sections/person_cards.tsx";
import type { TitleDetailsProps } from "../title/title_details_binding.ts";
import { CollectionBanner } from "./collection_banner.tsx";
import { DetailsInfoHeader } from "./details_info_header.tsx";
import { SmoothHeight } from "./smooth_height.tsx";
import "./details_tab.css";

/** What a title is about, who plays in it, and for a series its episodes. */
export function DetailsTab({ details }: TitleDetailsProps) {
  // Its type and id form the key of the cast row, so another title mounts a new row rather than
  // reusing the old one's state.
  const item = details.tmdbDetails.value;
  const isReady = details.sourcesReady.value;
  // Undefined as long as there is no configuration. It counts only once the sources are ready:
  // until then a series shows the ring either way, and afterwards the whole episode block goes if
  // this isn't true.
  const hasEpisodes = engineConfiguration.value?.remoteConfig.enabledApp;
  return (
    <div class="details-tab">
      <SmoothHeight>
        <div class="details-tab__head">
          <DetailsInfoHeader details={details} />
          {details.hasTmdbId.value && <ActorCreditsRow key={`cast-${item.type}-${item.id}`} item={item} />}
          {!details.isTorrentContext.value && (
            <CollectionBanner item={item} onTap={() => details.openCollection(item)} />
          )}
        </div>
      </SmoothHeight>
      {details.hasSeasons.value && (!isReady || hasEpisodes) && (
        <EpisodesBelow details={details}>
          {isReady ? (
            <SeriesSeasons details={details} />
          ) : (
            <div class="details-tab__waiting">
              <ProgressRing />
            </div>
          )}
        </EpisodesBelow>
      )}
      <BannerAdSlot placement="details" />
    </div>
  );
}
