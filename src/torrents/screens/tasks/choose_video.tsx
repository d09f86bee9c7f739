/*
 * Lets the user pick one video from a list in a bottom sheet and gives back the chosen file.
 * Names, folders and rows are all addressed by the place in the given list, so these arrays must
 * keep the same order.
 */
import { formatByteSize } from "../../../shared/file_size_text.ts";
import { fileNameOfPath, foldersApart, type TarvixTorrentFile } from "../../../shared/torrent_status.ts";
import { type Icon, MovieIcon, showBottomSheet } from "../../../ui_kit/index.ts";
import { FileEntry } from "../files/file_entry.tsx";
import { FileRows } from "../files/file_rows.tsx";
import "./choose_video.css";

/** Asks only when there is a choice. Null: none was chosen. */
export async function chooseVideo(
  files: readonly TarvixTorrentFile[],
  title: string,
  ActionIcon: Icon,
): Promise<TarvixTorrentFile | null> {
  // An empty list gives null and a single file is returned at once, both without a sheet.
  if (files.length < 2) return files[0] ?? null;
  const names = files.map(({ name }) => fileNameOfPath(name));
  // Each season may have its "Capítulo 01"
  const folders = new Set(names).size < names.length ? foldersApart(files) : [];
  return showBottomSheet<TarvixTorrentFile>({
    label: title,
    // Rows are 80 high when folders are shown and 72 otherwise. Their key is the file's index in
    // the torrent, which need not equal its place here.
    content: (sheet) => (
      <>
        <h2 class="choose-video__title">{title}</h2>
        <FileRows
          count={files.length}
          rowHeight={folders.length > 0 ? 80 : 72}
          label={title}
          keyOf={(place) => files[place]!.index}
          row={(place) => {
            // Closing the sheet with the file is what settles the result that the caller awaits.
            const file = files[place]!;
            return (
              <button type="button" class="file-row" onClick={() => sheet.close(file)}>
                <FileEntry
                  icon={MovieIcon}
                  name={names[place]!}
                  facts={formatByteSize(file.length)}
                  folder={folders[place]}
                />
                <ActionIcon size={20} aria-hidden="true" />
              </button>
            );
          }}
        />
      </>
    ),
  }).result;
}
