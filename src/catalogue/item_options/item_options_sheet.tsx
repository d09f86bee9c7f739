/*
 * Lists what can be done with one title, as rows that appear only when their props or the app's
 * state allow them. Downloading and the favorite switch are left to the caller, while removing
 * from the history and opening elsewhere are done here and close the sheet. The outside sites need
 * a lookup before their address is known, and busySite marks both rows as disabled during that
 * time.
 */
import { type ReadonlySignal, useSignal } from "@preact/signals";
import type { ComponentChildren } from "preact";
import { resolveExternalLink } from "../../content_engine/external_links/resolve_external_link.ts";
import { platform } from "../../platform/index.ts";
import { find } from "../../services/registry.ts";
import { externalLinkQueryFor } from "../../shared/items/index.ts";
import { log } from "../../shared/log.ts";
import type { ExternalLinkSite, Item, ItemBox } from "../../shared/messages/index.ts";
import {
  BookmarkIcon,
  DeleteIcon,
  DownloadIcon,
  type Icon,
  OpenOutsideIcon,
  ProgressRing,
  pick,
} from "../../ui_kit/index.ts";
import { itemPageAddress } from "./item_page_address.ts";
import "./item_options_sheet.css";

interface ItemOptionsSheetProps {
  readonly item: ItemBox;
  /** The title's details, when they are known. */
  readonly details?: Item | null;
  /**
   * Without it there is no download row; a TV or disabled downloads hide the row as well.
   */
  readonly onDownload?: () => void;
  /**
   * isOn is a signal, so the row's label and icon follow a toggle while the sheet stays open.
   */
  readonly favorite?: { readonly isOn: ReadonlySignal<boolean>; toggle(): void };
  /** Of the history entry that the sheet belongs to, as it is stored. */
  readonly historyId?: string;
  /** Closes the sheet. */
  readonly close: () => void;
}

/**
 * The site's key also names its picture, so "imdb" needs /assets/images/imdb.png.
 */
const outsideSites: readonly { readonly site: ExternalLinkSite; readonly label: string }[] = [
  { site: "filmaffinity", label: "FilmAffinity" },
  { site: "imdb", label: "IMDb" },
];

export function ItemOptionsSheet(props: ItemOptionsSheetProps) {
  const { item, details = null, onDownload, favorite, historyId, close } = props;
  // The site whose address is being looked up, null when none is. Its row shows a ring in place of
  // the picture.
  const busySite = useSignal<ExternalLinkSite | null>(null);
  const { isTv, mediaDownloadsEnabled } = find("appStateController");
  const box = find("persistentBox");
  const address = itemPageAddress(item);

  const openOutside = async (site: ExternalLinkSite) => {
    // The rows are only marked as disabled and still pass on taps, so a second one has to be
    // stopped here.
    if (busySite.value) return;
    busySite.value = site;
    // Browsers refuse a tab long after the tap.
    const tab = platform().sharing.openTab();
    // The blank tab is already open during this wait and gets its address afterwards. The details
    // may be null, in which case the query has only the item to go by.
    const link = await resolveExternalLink(externalLinkQueryFor(site, item, details));
    log(`openExternal ${link.url}`);
    busySite.value = null;
    tab.show(link.url);
    close();
  };

  return (
    <div class="item-options-sheet">
      <h2 class="item-options-sheet__title">{item.title}</h2>
      {onDownload && mediaDownloadsEnabled.value && !isTv && (
        <OptionRow icon={DownloadIcon} label={pick("Descargar video", "Download video")} onTap={onDownload} />
      )}
      {favorite && (
        <OptionRow
          icon={BookmarkIcon}
          isFilled={favorite.isOn.value}
          label={
            favorite.isOn.value
              ? pick("Eliminar de favoritos", "Remove from favorites")
              : pick("Añadir a favoritos", "Add to favorites")
          }
          onTap={() => favorite.toggle()}
        />
      )}
      {historyId !== undefined && (
        <OptionRow
          icon={DeleteIcon}
          label={pick("Eliminar del historial", "Remove from history")}
          onTap={() => void box.deleteHistory(historyId).then(close)}
        />
      )}
      {address && (
        <OptionRow
          icon={OpenOutsideIcon}
          label={pick("Abrir con Navegador", "Open with browser")}
          onTap={() => {
            // The address is known before the tap, so no tab has to be opened ahead of it.
            void platform().sharing.openOutside(address);
            close();
          }}
        />
      )}
      {outsideSites.map(({ site, label }) => (
        <OptionRow
          key={site}
          viewKey={`open_with_${site}`}
          disabled={busySite.value !== null}
          label={`${pick("Abrir con", "Open with")} ${label}`}
          onTap={() => void openOutside(site)}
          picture={
            busySite.value === site ? (
              <ProgressRing size={18} />
            ) : (
              <img src={`/assets/images/${site}.png`} width={25} height={25} alt="" />
            )
          }
        />
      ))}
    </div>
  );
}

interface OptionRowProps {
  readonly label: string;
  readonly onTap: () => void;
  readonly icon?: Icon;
  readonly isFilled?: boolean;
  /**
   * Takes precedence over the icon when both are given.
   */
  readonly picture?: ComponentChildren;
  /**
   * Only announced and styled through aria-disabled; onTap is still called, so the handler must
   * check for itself.
   */
  readonly disabled?: boolean;
  readonly viewKey?: string;
}

/**
 * The icon is drawn as an outline unless isFilled is set, which is how a favorite differs from
 * other titles. viewKey ends up as data-key on the button.
 */
function OptionRow({ icon: IconView, isFilled, picture, label, onTap, disabled, viewKey }: OptionRowProps) {
  return (
    <button type="button" class="item-options-sheet__row" data-key={viewKey} aria-disabled={disabled} onClick={onTap}>
      <span class="item-options-sheet__picture">
        {picture ?? (IconView && <IconView size={22} fill={isFilled ? "currentColor" : "none"} aria-hidden="true" />)}
      </span>
      {label}
    </button>
  );
}
