import { AppImage, AudioTrackIcon, filmStill, MovieIcon, ProgressRing } from "../../../ui_kit/index.ts";
import type { LibraryItem } from "../../engine/library/library_item.ts";
import { mediaLibraryState } from "./media_library_state.ts";
import "./library_picture.css";

/** Stands for an entry; a ring turns over it while it is being opened. */
export function LibraryPicture({ item }: { readonly item: LibraryItem }) {
  const KindIcon = item.kind === "audio" ? AudioTrackIcon : MovieIcon;
  return (
    <span class="library-picture" data-kind={item.kind}>
      <KindIcon class="library-picture__kind" strokeWidth={1.4} aria-hidden="true" />
      {item.kind === "video" && (
        <AppImage class="library-picture__still" src={filmStill(item.path)} decodeWidth={480} errorView={<span />} />
      )}
      {mediaLibraryState().busyPaths.value.has(item.path) && (
        <span class="library-picture__busy">
          <ProgressRing size={32} />
        </span>
      )}
    </span>
  );
}
