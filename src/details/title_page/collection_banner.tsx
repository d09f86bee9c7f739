/*
 * Draws a tappable banner with the wide picture and name of the collection that a title belongs
 * to. It keeps no state and doesn't navigate itself: where a tap leads is up to the caller's
 * `onTap`.
 */
import type { Item } from "../../shared/messages/index.ts";
import { AppImage, pick, RoundedCard } from "../../ui_kit/index.ts";
import { viewCollectionText } from "./info_tab/info_texts.ts";
import { wideUrl } from "./title_pictures.ts";
import "./collection_banner.css";

interface CollectionBannerProps {
  readonly item: Item;
  readonly onTap: () => void;
}

/** Leads to the other titles of a collection; nothing for one without a picture. */
export function CollectionBanner({ item, onTap }: CollectionBannerProps) {
  const collection = item.belongsToCollection;
  // One check covers a title outside any collection and a collection whose picture path is missing
  // or empty; past it, the address below has a path to work with.
  if (!collection?.backdropPath) return null;
  return (
    <div class="collection-banner">
      <RoundedCard radius={16} viewKey="collection" onTap={onTap} style={{ width: "100%" }}>
        <AppImage class="collection-banner__picture" src={wideUrl(collection.backdropPath)}>
          <span class="collection-banner__text">
            <span class="collection-banner__name">
              {pick("Parte de", "Part of")} {collection.name}
            </span>
            <span class="collection-banner__pill">{viewCollectionText()}</span>
          </span>
        </AppImage>
      </RoundedCard>
    </div>
  );
}
