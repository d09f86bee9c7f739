/*
 * Lets the user pick which video of a torrent to cast, in a bottom sheet that lists the torrent's
 * video files. The automatic choice is marked in the list but not returned by itself: closing the
 * sheet gives null, and the caller then casts nothing.
 */
import { TorrentFileRows } from "../../player_screen/views/torrent_files/torrent_file_rows.tsx";
import type { TorrentFile, TorrentMetadata } from "../../torrents/engine/resolve_torrent_metadata.ts";
import { pick, showBottomSheet } from "../../ui_kit/index.ts";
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
    // A row answers with the file's own index in the torrent, which need not be its position among
    // the videos, so the file is looked up by that index.
    content: ({ close }) => (
      <div class="action-sheet">
        <ActionSheetHeader title={title} detail={torrent.name} onClose={() => close()} />
        <TorrentFileRows
          files={torrent.videoFiles}
          playingIndex={null}
          automaticIndex={automatic.index}
          onPick={(index) => close(torrent.videoFiles.find((file) => file.index === index))}
        />
      </div>
    ),
  }).result;
}
