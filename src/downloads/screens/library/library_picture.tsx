/*
 * Draws the kind icon of an entry, adding a film still for videos and a ring while its path is
 * among the busy ones. The still waits for a short timer unless the picture cache already holds
 * it.
 */
import { useEffect, useState } from "preact/hooks";
import { AppImage, AudioTrackIcon, filmStill, MovieIcon, ProgressRing, pictureCache } from "../../../ui_kit/index.ts";
import type { LibraryItem } from "../../engine/library/library_item.ts";
import { mediaLibraryState } from "./media_library_state.ts";
import "./library_picture.css";

const stillWidth = 480;
/** What only flies past while the viewer scrolls needs no picture. */
const lookMs = 300;

/** Stands for an entry; a ring turns over it while it is being opened. */
export function LibraryPicture({ item }: { readonly item: LibraryItem }) {
  const KindIcon = item.kind === "audio" ? AudioTrackIcon : MovieIcon;
  return (
    <span class="library-picture" data-kind={item.kind}>
      <KindIcon class="library-picture__kind" strokeWidth={1.4} aria-hidden="true" />
      {item.kind === "video" && <Still uri={item.path} />}
      {mediaLibraryState().busyPaths.value.has(item.path) && (
        <span class="library-picture__busy">
          <ProgressRing size={32} />
        </span>
      )}
    </span>
  );
}

function Still({ uri }: { readonly uri: string }) {
  const src = filmStill(uri);
  // A cached still shows from the first render; the lookup uses the same width as the decoding
  // below, so both ask for the same picture.
  const [isWanted, setIsWanted] = useState(() => pictureCache.find({ url: src, maxWidth: stillWidth }) !== null);
  useEffect(() => {
    const timer = setTimeout(() => setIsWanted(true), lookMs);
    // A still that is scrolled out before the time is up is not asked for.
    return () => clearTimeout(timer);
  }, []);
  if (!isWanted) return null;
  return <AppImage class="library-picture__still" src={src} decodeWidth={stillWidth} errorView={<span />} />;
}
