/*
 * Asks in a side panel which file of a torrent to play, and turns the panel's end into an answer.
 */
import { type PanelPlayer, showSidePanel } from "../../../player_kit/controls/panels/show_side_panel.tsx";
import { pick } from "../../../ui_kit/index.ts";
import type { TorrentFileQuestion } from "../../page_views.ts";
import { TorrentFileRows } from "./torrent_file_rows.tsx";

/** Null when it was closed. */
export async function showTorrentFileChooserDialog(
  player: PanelPlayer,
  { torrentName, files, currentIndex, largestIndex }: TorrentFileQuestion,
): Promise<number | null> {
  // Stays null unless a row is picked. Index 0 is a valid answer, so callers must compare with
  // null.
  let chosen: number | null = null;
  await showSidePanel(player, {
    title: pick("Elige el video que quieres reproducir", "Choose the video you want to play"),
    maxWidth: 640,
    content: ({ close }) => (
      <>
        <p class="torrent-files__name">{torrentName}</p>
        <TorrentFileRows
          files={files}
          playingIndex={currentIndex}
          automaticIndex={largestIndex}
          onPick={(index) => {
            // Stored before closing, because the end of the panel lets the function return it.
            chosen = index;
            close();
          }}
        />
      </>
    ),
  });
  return chosen;
}
