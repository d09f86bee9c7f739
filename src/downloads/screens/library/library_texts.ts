import { formatCueTime } from "../../../player_kit/subtitles/cue_list/cue_text.ts";
import { formatByteSize } from "../../../shared/file_size_text.ts";
import { formatDate, pick } from "../../../ui_kit/index.ts";
import type { LibraryItem } from "../../engine/library/library_item.ts";
import { deviceSection, webDownloadsSection } from "../../engine/library/library_items.ts";

/** "1:05:09 · 1.5 GiB · 25/12/2026", as far as it is known. */
export function detailsLine({ durationMs, sizeBytes, modifiedAt }: LibraryItem): string {
  const known = [
    durationMs > 0 && formatCueTime(durationMs),
    sizeBytes > 0 && formatByteSize(sizeBytes),
    modifiedAt > 0 && formatDate(new Date(modifiedAt), "dd/MM/yyyy"),
  ];
  return known.filter(Boolean).join(" · ");
}

/** The application's own sections and folders have fixed names, which only the user sees in their language. */
export function folderText(name: string): string {
  if (name === webDownloadsSection) return pick(name, "Web downloads");
  return name === deviceSection ? pick(name, "Device") : name;
}

/** Leads to where the user says which folders belong to the library. */
export const deviceFoldersText = () => pick("Carpetas del dispositivo", "Device folders");
