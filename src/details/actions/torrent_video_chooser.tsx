import type { TorrentFile, TorrentMetadata } from "../../torrents/engine/resolve_torrent_metadata.ts";
import { MovieIcon, pick, showBottomSheet } from "../../ui_kit/index.ts";
import { formatFileSize } from "./option_texts.ts";
import { ActionSheetHeader } from "./source_action_sheet.tsx";
import "./action_sheets.css";

interface VideoQuestion {
  readonly torrent: TorrentMetadata;
  /** What is taken when nobody chooses. */
  readonly automatic: TorrentFile;
  readonly bottomInset: number;
}

/** Null when it was closed. */
export function showTorrentVideoChooser({ torrent, automatic, bottomInset }: VideoQuestion) {
  const title = pick("Elige el video que deseas enviar", "Choose the video you want to cast");
  return showBottomSheet<TorrentFile>({
    label: title,
    heightShare: 0.72,
    bottomInset,
    content: ({ close }) => (
      <div class="action-sheet">
        <ActionSheetHeader title={title} detail={torrent.name} onClose={() => close()} />
        <div class="action-sheet__files">
          {torrent.videoFiles.map((file) => (
            <button
              key={file.index}
              type="button"
              class="action-sheet__file"
              data-autofocus={file === automatic || undefined}
              onClick={() => close(file)}
            >
              <MovieIcon size={22} aria-hidden="true" />
              <span class="action-sheet__titles">
                <span class="action-sheet__file-name">{file.name}</span>
                <span class="action-sheet__detail">{factsOf(file, file === automatic)}</span>
              </span>
            </button>
          ))}
        </div>
      </div>
    ),
  }).result;
}

function factsOf({ name, length }: TorrentFile, isAutomatic: boolean): string {
  const extension = name.includes(".") ? name.slice(name.lastIndexOf(".") + 1).toUpperCase() : "";
  return [formatFileSize(length), extension, isAutomatic ? pick("automático", "automatic") : ""]
    .filter(Boolean)
    .join(" · ");
}
