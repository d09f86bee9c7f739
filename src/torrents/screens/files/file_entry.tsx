import type { ComponentChildren } from "preact";
import type { TarvixTorrentFile } from "../../../shared/torrent_status.ts";
import { FileIcon, type Icon, MovieIcon, SubtitlesIcon } from "../../../ui_kit/index.ts";
import "./file_entry.css";

export function fileIcon({ isVideo, isSubtitle }: TarvixTorrentFile): Icon {
  return isVideo ? MovieIcon : isSubtitle ? SubtitlesIcon : FileIcon;
}

interface FileEntryProps {
  readonly icon: Icon;
  readonly name: string;
  readonly facts: string;
  /** Where that tells it from others of its name. It may take a second line, for which a row needs 80 pixels. */
  readonly folder?: string;
  /** Below the facts. */
  readonly children?: ComponentChildren;
}

/** What a row tells of a file or folder. */
export function FileEntry({ icon: IconView, name, facts, folder, children }: FileEntryProps) {
  return (
    <span class="file-entry">
      <IconView class="file-entry__icon" size={22} aria-hidden="true" />
      <span class="file-entry__texts">
        <span class="file-entry__name">{name}</span>
        <span class={`file-entry__facts ${folder ? "file-entry__facts--long" : ""}`}>
          {[facts, folder].filter(Boolean).join(" · ")}
        </span>
        {children}
      </span>
    </span>
  );
}
