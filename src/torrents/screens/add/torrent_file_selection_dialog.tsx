/*
 * Lets the user choose which files of a torrent to download. The dialog works on a signal of its
 * own that starts with the caller's selection; the rows and the two bulk buttons replace its set,
 * and the count and the marks follow. The caller receives the set when it is accepted, or null on
 * cancel, so nothing changes before that.
 */
import { type Signal, signal } from "@preact/signals";
import { formatByteSize } from "../../../shared/file_size_text.ts";
import { fileNameOfPath, foldersApart, type TarvixTorrentFile } from "../../../shared/torrent_status.ts";
import {
  CancelButton,
  CheckBoxCheckedIcon,
  CheckBoxIcon,
  displaySize,
  PillButton,
  pick,
  px,
  showDialog,
} from "../../../ui_kit/index.ts";
import { FileEntry, fileIcon } from "../files/file_entry.tsx";
import { FileRows } from "../files/file_rows.tsx";
import "./torrent_file_selection_dialog.css";

/** Which files to download, by their index. Null: the selection stays as it was. */
export function chooseTorrentFiles(
  files: readonly TarvixTorrentFile[],
  initialSelection: ReadonlySet<number>,
): Promise<ReadonlySet<number> | null> {
  // The caller's set is only the starting value. Each change puts a new set in its place, so a
  // cancel has nothing to undo.
  const selection = signal(initialSelection);
  return showDialog<ReadonlySet<number>>({
    title: () => pick("Seleccionar archivos", "Select files"),
    class: "torrent-selection",
    maxWidth: 668,
    content: () => <Content files={files} selection={selection} />,
    // An empty selection cannot be accepted; after "None" the user has to mark a file or cancel.
    actions: (dialog) => (
      <>
        <CancelButton onTap={() => dialog.close()} />
        <PillButton
          look="filled"
          label={pick("Aceptar", "Done")}
          disabled={selection.value.size === 0}
          onTap={() => dialog.close(selection.peek())}
        />
      </>
    ),
  }).result;
}

interface ContentProps {
  readonly files: readonly TarvixTorrentFile[];
  readonly selection: Signal<ReadonlySet<number>>;
}

/**
 * `folders` runs parallel to `files`: both are read by place in the list. The selection goes by
 * `file.index` instead, so the two numbers must not be mixed up. The rows share one height, hence
 * a single file with a folder to show raises them all from 72 to 80.
 */
function Content({ files, selection }: ContentProps) {
  const folders = foldersApart(files);
  // The new set is needed for the signal to notice the change.
  const set = (indexes: Iterable<number>) => {
    selection.value = new Set(indexes);
  };
  return (
    <div class="torrent-selection__content" style={{ height: px(displaySize().height * 0.62) }}>
      <div class="torrent-selection__bar">
        <PillButton
          small
          look="plain"
          label={pick("Todos", "All")}
          onTap={() => set(files.map(({ index }) => index))}
        />
        <PillButton small look="plain" label={pick("Ninguno", "None")} onTap={() => set([])} />
        <span class="torrent-selection__count">{`${selection.value.size}/${files.length}`}</span>
      </div>
      <div class="torrent-selection__files" data-focus-group="nearest">
        <FileRows
          count={files.length}
          rowHeight={folders.some(Boolean) ? 80 : 72}
          label={pick("Archivos", "Files")}
          keyOf={(place) => files[place]!.index}
          row={(place) => <FileChoice file={files[place]!} folder={folders[place]!} selection={selection} />}
        />
      </div>
    </div>
  );
}

/**
 * Reads the selection itself, so its mark follows the bulk buttons as well as its own taps.
 */
function FileChoice({
  file,
  folder,
  selection,
}: {
  readonly file: TarvixTorrentFile;
  readonly folder: string;
  readonly selection: ContentProps["selection"];
}) {
  const isSelected = selection.value.has(file.index);
  const Mark = isSelected ? CheckBoxCheckedIcon : CheckBoxIcon;
  // `delete` returns false when the index was not there, and then it is added. From {0, 2}, a tap
  // on index 2 gives {0}, and a tap on index 1 gives {0, 2, 1}. The copy comes first because the
  // set may still be the caller's.
  const toggle = () => {
    const next = new Set(selection.peek());
    if (!next.delete(file.index)) next.add(file.index);
    selection.value = next;
  };
  return (
    // biome-ignore lint/a11y/useSemanticElements: a remote control's Enter presses buttons, not check boxes
    <button type="button" class="file-row" role="checkbox" aria-checked={isSelected} onClick={toggle}>
      <FileEntry
        icon={fileIcon(file)}
        name={fileNameOfPath(file.name)}
        facts={formatByteSize(file.length)}
        folder={folder}
      />
      <Mark class="torrent-selection__mark" size={24} aria-hidden="true" />
    </button>
  );
}
