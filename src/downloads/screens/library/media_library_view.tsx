/*
 * Draws the library from the shared state, starting its `show` on mount and ending it on unmount.
 * The first choice is between the entries, a progress ring and an empty view; the empty view then
 * explains an error, a missing permission or a lack of media. With entries, the filter and the
 * layout decide between one grid of tiles and folders that hold lists of rows. The cell sizes come
 * from the two layout functions at the end, which turn a width into columns and a height.
 */
import { useLayoutEffect, useRef } from "preact/hooks";
import { BannerAdSlot } from "../../../ads/banner_ad_slot.tsx";
import {
  type CellLayout,
  EmptyState,
  ErrorIcon,
  ExpandingSection,
  FilterOffIcon,
  FolderIcon,
  FolderOpenIcon,
  LongList,
  PillButton,
  ProgressRing,
  PullToRefresh,
  pick,
  RetryButton,
  useKeptScroll,
  VideoLibraryIcon,
} from "../../../ui_kit/index.ts";
import type { LibraryItem } from "../../engine/library/library_item.ts";
import { groupBySection, type LibraryGroup } from "./library_groups.ts";
import { LibraryRow } from "./library_row.tsx";
import { deviceFoldersText, folderText } from "./library_texts.ts";
import { LibraryTile } from "./library_tile.tsx";
import { LibraryToolbar } from "./library_toolbar.tsx";
import { type MediaLibraryState, mediaLibraryState } from "./media_library_state.ts";
import "./media_library_view.css";

interface LibraryProps {
  readonly library: MediaLibraryState;
}

/** Everything that plays without a network, in a grid or in folders. */
export function MediaLibraryView() {
  const library = mediaLibraryState();
  // The entries are asked for before the page is drawn without them
  useLayoutEffect(() => library.show(), [library]);
  // Entries come before the loading flag, so a refresh that isn't silent leaves them on screen.
  if (library.items.value.length > 0) return <FilledLibrary library={library} />;
  if (library.loading.value) {
    return (
      <div class="media-library__loading">
        <ProgressRing />
      </div>
    );
  }
  return <EmptyLibrary library={library} />;
}

function EmptyLibrary({ library }: LibraryProps) {
  // Checked before the permission, which also reads as not granted when no load has succeeded yet.
  if (library.error.value !== null) {
    return (
      <EmptyState
        icon={ErrorIcon}
        title={pick("No se pudo abrir la biblioteca", "Could not open the library")}
        text={library.error.value}
      >
        <RetryButton look="filled" onTap={() => void library.load()} />
      </EmptyState>
    );
  }
  if (!library.permissionGranted.value) {
    return (
      <EmptyState
        icon={VideoLibraryIcon}
        title={pick("Explora el contenido del dispositivo", "Explore device content")}
        text={pick(
          "Encuentra videos y audios para reproducirlos o enviarlos a tu TV. La app solo solicitará acceso cuando pulses el botón.",
          "Find videos and audio to play or cast to your TV. The app will only request access when you press the button.",
        )}
      >
        <AccessButton library={library} settingsText={pick("Abrir configuración", "Open settings")} />
      </EmptyState>
    );
  }
  // The refresh here is not silent, so the progress ring takes the place of this view meanwhile.
  return (
    <EmptyState
      icon={VideoLibraryIcon}
      title={pick("No se encontró contenido reproducible", "No playable content was found")}
      text={pick(
        "Cuando agregues videos, audios o completes una descarga aparecerán aquí.",
        "When you add videos, audio, or complete a download, they will appear here.",
      )}
    >
      <PillButton
        look="filled"
        icon={FolderOpenIcon}
        label={pick("Actualizar", "Refresh")}
        onTap={() => void library.load()}
      />
      <PillButton label={deviceFoldersText()} onTap={() => void library.openDeviceSettings()} />
    </EmptyState>
  );
}

/** Asks for the media of the device, or leads to where the user can still allow them. */
function AccessButton({ library, settingsText }: LibraryProps & { readonly settingsText: string }) {
  // Once the permission is denied for good, asking again is of no use, so the button opens the
  // settings, after which the library loads again. Otherwise the load itself asks, silently, so
  // that the offer stays on screen meanwhile.
  return library.permissionPermanentlyDenied.value ? (
    <PillButton
      look="filled"
      icon={FolderOpenIcon}
      label={settingsText}
      onTap={() => void library.openDeviceSettings()}
    />
  ) : (
    <PillButton
      look="filled"
      icon={FolderOpenIcon}
      label={pick("Explorar contenido", "Explore content")}
      onTap={() => void library.load({ silent: true, requestPermission: true })}
    />
  );
}

function FilledLibrary({ library }: LibraryProps) {
  const scroller = useRef<HTMLDivElement>(null);
  const layout = library.layout.value;
  // Each layout has its own key, so that switching between grid and folders doesn't carry one's
  // scroll position over to the other.
  useKeptScroll(scroller, `library-${layout}`);
  // An empty list here means that the filter hides everything, as this view is drawn only when the
  // library has entries; the toolbar stays, so the filter can be changed.
  const items = library.filteredItems.value;
  return (
    <PullToRefresh onRefresh={() => library.load({ silent: true })}>
      <div ref={scroller} class="media-library">
        {!library.permissionGranted.value && (
          <div class="media-library__offer" data-focus-group="nearest">
            <p>
              {pick(
                "También puedes incluir los videos y audios guardados en el dispositivo.",
                "You can also include videos and audio stored on the device.",
              )}
            </p>
            <AccessButton library={library} settingsText={pick("Configuración", "Settings")} />
          </div>
        )}
        <LibraryToolbar library={library} />
        {items.length === 0 ? (
          <EmptyState
            icon={FilterOffIcon}
            title={pick("No hay elementos con este filtro", "There are no items matching this filter")}
          />
        ) : (
          <div class="media-library__items" data-autofocus>
            {layout === "grid" ? (
              <LongList
                viewKey="library-grid"
                label={pick("Biblioteca", "Library")}
                items={items}
                keyOf={pathOf}
                layout={gridLayout}
                draw={drawTile}
              />
            ) : (
              <Folders items={items} />
            )}
          </div>
        )}
      </div>
    </PullToRefresh>
  );
}

function Folders({ items }: { readonly items: readonly LibraryItem[] }) {
  // Up to four folders start open; with five or more all start closed.
  const groups = groupBySection(items);
  return (
    <>
      {groups.map((group) => (
        <Folder key={`media-folder:${group.section}`} group={group} startsOpen={groups.length <= 4} />
      ))}
      <BannerAdSlot placement="media" />
    </>
  );
}

function Folder({ group, startsOpen }: { readonly group: LibraryGroup; readonly startsOpen: boolean }) {
  const { section, items } = group;
  const title = (
    <span class="media-library__folder">
      <FolderIcon size={24} aria-hidden="true" />
      <span>
        {folderText(section)}
        <small>
          {items.length} {items.length === 1 ? pick("elemento", "item") : pick("elementos", "items")}
        </small>
      </span>
    </span>
  );
  return (
    <ExpandingSection title={title} startsOpen={startsOpen}>
      <LongList
        viewKey={`media-folder:${section}`}
        label={folderText(section)}
        items={items}
        keyOf={pathOf}
        layout={rowsLayout}
        draw={drawRow}
      />
    </ExpandingSection>
  );
}

/**
 * These stay outside the components so that LongList gets the same functions at each drawing. The
 * path is the key, so it must be unique within a list.
 */
const pathOf = ({ path }: LibraryItem) => path;
const drawTile = (item: LibraryItem) => <LibraryTile item={item} />;
const drawRow = (item: LibraryItem) => <LibraryRow item={item} />;

const gap = 8;
/**
 * Width divided by height, so dividing a tile's width by it gives the larger height.
 */
const tileProportion = 0.78;

/**
 * Two columns at least and six at most. A width of 800 gives floor(800 / 180) = 4 columns; three
 * gaps of 8 leave 776, so a tile is 194 wide and 194 / 0.78 ≈ 249 high.
 */
export function gridLayout(width: number): CellLayout {
  const columns = Math.min(6, Math.max(2, Math.floor(width / 180)));
  return { columns, gap, height: (width - gap * (columns - 1)) / columns / tileProportion };
}

/**
 * Rows keep one height whatever the width: 1000 gives floor(1000 / 460) = 2 columns, 300 gives 0,
 * raised to 1, and from 1380 on there are 3.
 */
function rowsLayout(width: number): CellLayout {
  return { columns: Math.min(3, Math.max(1, Math.floor(width / 460))), gap, height: 64 };
}
