/*
 * Draws a torrent's videos as buttons with their file name and a line of facts. Rows are known by
 * the torrent's own file index, which is compared with the playing and the automatic one and
 * handed back on a tap.
 */
import { formatFileSize } from "../../../shared/file_size_text.ts";
import { fileNameOfPath, foldersApart } from "../../../shared/torrent_status.ts";
import { MovieIcon, PlayCircleIcon, pick } from "../../../ui_kit/index.ts";
import "./torrent_file_rows.css";

interface TorrentVideo {
  /**
   * Not the place in the list: the two differ when the list leaves files out.
   */
  readonly index: number;
  readonly name: string;
  /** Bytes. */
  readonly length: number;
}

interface TorrentFileRowsProps {
  readonly files: readonly TorrentVideo[];
  /** Null: none of them plays. */
  readonly playingIndex: number | null;
  /** What is taken when nobody chooses. */
  readonly automaticIndex: number;
  readonly onPick: (index: number) => void;
}

/** The videos of a torrent, to choose from. */
export function TorrentFileRows({ files, playingIndex, automaticIndex, onPick }: TorrentFileRowsProps) {
  // The focus goes to the playing file if it is listed, else to the automatic one. With files 2
  // and 5, playing 7 and automatic 5, it is 5.
  const first = files.find(({ index }) => index === playingIndex)?.index ?? automaticIndex;
  const folders = foldersApart(files);
  return (
    <div class="torrent-files">
      {files.map(({ index, name, length }, place) => {
        const isPlaying = index === playingIndex;
        const FileIcon = isPlaying ? PlayCircleIcon : MovieIcon;
        // Facts that are empty or false are filtered out before joining, so no stray separator is
        // left. The folder is looked up by place, as that array runs alongside the files.
        const facts = [
          formatFileSize(length),
          extensionOf(name),
          folders[place],
          isPlaying && pick("en reproducción", "playing"),
          index === automaticIndex && pick("automático", "automatic"),
        ];
        return (
          <button
            key={index}
            type="button"
            class="torrent-file"
            aria-current={isPlaying || undefined}
            data-autofocus={index === first || undefined}
            onClick={() => onPick(index)}
          >
            <FileIcon size={22} aria-hidden="true" />
            <span class="torrent-file__texts">
              <span class="torrent-file__name">{fileNameOfPath(name)}</span>
              <span class="torrent-file__facts">{facts.filter(Boolean).join(" • ")}</span>
            </span>
          </button>
        );
      })}
    </div>
  );
}

function extensionOf(name: string): string {
  // Takes what follows the last dot: "film.part1.mkv" gives "MKV". A name without a dot gives an
  // empty text, which drops out of the facts.
  return name.includes(".") ? name.slice(name.lastIndexOf(".") + 1).toUpperCase() : "";
}
