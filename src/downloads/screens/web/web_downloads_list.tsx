/*
 * Lists the web downloads in a grid of tiles, or explains how to add one while there are none. The
 * grid works out its columns from the width it is given. When downloads are turned off in the
 * settings, the empty page also offers a way to that setting.
 */
import { find, findOrNull } from "../../../services/registry.ts";
import {
  AddIcon,
  type CellLayout,
  EmptyState,
  LongList,
  PillButton,
  pick,
  TuneIcon,
  VideoLibraryIcon,
} from "../../../ui_kit/index.ts";
import type { MediaDownloadRecord } from "../../engine/records/media_download_record.ts";
import { WebDownloadTile } from "./web_download_tile.tsx";
import "./web_downloads_list.css";

/** Of the main layout. */
const settingsTab = 3;

/** The downloads from the web, the newest first. */
export function WebDownloadsList({ onAddDownload }: { readonly onAddDownload: () => void }) {
  const downloads = findOrNull("mediaDownloads");
  // Reading the value of records while drawing ties this component to it, so the list is drawn
  // again when it changes.
  const records = downloads?.records.value.length ? downloads.recordsNewestFirst() : [];
  if (!downloads || records.length === 0) {
    const { isTv, mediaDownloadsEnabled } = find("appStateController");
    // Never true on a TV, so neither the hint nor the button to the settings shows there.
    const isHidden = !isTv && !mediaDownloadsEnabled.value;
    return (
      <EmptyState
        icon={VideoLibraryIcon}
        title={pick("Todavía no hay descargas de video", "There are no video downloads yet")}
        text={pick(
          "Puedes descargar HLS, DASH, MP4 y otras fuentes directas. Antes de empezar podrás elegir calidad, audio y subtítulos.",
          "You can download HLS, DASH, MP4, and other direct sources. Before starting, you can choose quality, audio, and subtitles.",
        )}
        hint={
          isHidden &&
          pick(
            "Para descargar también desde la página de un título, activa las descargas de video en Configuración.",
            "To download from the page of a title too, turn on video downloads in Settings.",
          )
        }
      >
        <PillButton
          look="filled"
          icon={AddIcon}
          label={pick("Agregar descarga", "Add download")}
          onTap={onAddDownload}
        />
        {isHidden && (
          <PillButton
            look="outlined"
            icon={TuneIcon}
            label={pick("Abrir configuración", "Open settings")}
            onTap={showDownloadsSetting}
          />
        )}
      </EmptyState>
    );
  }
  return (
    <div class="web-downloads" data-focus-group="last">
      <LongList
        viewKey="web-downloads"
        label={pick("Descargas web", "Web downloads")}
        items={records}
        keyOf={idOf}
        layout={layout}
        draw={(record) => <WebDownloadTile record={record} downloads={downloads} />}
      />
    </div>
  );
}

/**
 * Like the layout below, it stands outside the component, so that each draw passes the same
 * function.
 */
const idOf = ({ id }: MediaDownloadRecord) => id;
const gap = 12;
const smallestWidth = 420;

/** A narrow tile has room for two lines of each text. */
function layout(width: number): CellLayout {
  // Each column takes its width and one gap, except that the last has no gap, which is why one is
  // added to the width. At 852 that is 864 / 432 = 2 columns, at 851 only 1. Anything narrower
  // still gets 1.
  const columns = Math.max(1, Math.floor((width + gap) / (smallestWidth + gap)));
  // Only a single column can be narrower than 420, so the whole width can be compared.
  return { columns, gap, height: width < smallestWidth ? 180 : 160 };
}

/**
 * The setting is named before the tab changes, so it is already there when the settings are drawn.
 */
function showDownloadsSetting(): void {
  const appState = find("appStateController");
  appState.settingToShow = "mediaDownloads";
  appState.changeTab(settingsTab);
}
