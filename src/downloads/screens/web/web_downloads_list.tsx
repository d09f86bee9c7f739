import { findOrNull } from "../../../services/registry.ts";
import { AddIcon, EmptyState, PillButton, pick, VideoLibraryIcon } from "../../../ui_kit/index.ts";
import { WebDownloadTile } from "./web_download_tile.tsx";
import "./web_downloads_list.css";

/** The downloads from the web, the newest first. */
export function WebDownloadsList({ onAddDownload }: { readonly onAddDownload: () => void }) {
  const downloads = findOrNull("mediaDownloads");
  const records = downloads?.records.value.length ? downloads.recordsNewestFirst() : [];
  if (!downloads || records.length === 0) {
    return (
      <EmptyState
        icon={VideoLibraryIcon}
        title={pick("Todavía no hay descargas de video", "There are no video downloads yet")}
        text={pick(
          "Puedes descargar HLS, DASH, MP4 y otras fuentes directas. Antes de empezar podrás elegir calidad, audio y subtítulos.",
          "You can download HLS, DASH, MP4, and other direct sources. Before starting, you can choose quality, audio, and subtitles.",
        )}
      >
        <PillButton
          look="filled"
          icon={AddIcon}
          label={pick("Agregar descarga", "Add download")}
          onTap={onAddDownload}
        />
      </EmptyState>
    );
  }
  return (
    <div class="web-downloads" data-focus-group="last">
      {records.map((record) => (
        <WebDownloadTile key={record.id} record={record} downloads={downloads} />
      ))}
    </div>
  );
}
