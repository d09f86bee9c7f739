/*
 * Draws one entry as a row: a large button that plays it and, beside it, the cast button. Both go
 * through the shared library state, which holds the busy paths and reports failures, so the row
 * keeps no state and doesn't wait for the result.
 */
import type { LibraryItem } from "../../engine/library/library_item.ts";
import { CastMediumButton } from "../cast_medium_button.tsx";
import { LibraryPicture } from "./library_picture.tsx";
import { detailsLine, folderText } from "./library_texts.ts";
import { mediaLibraryState } from "./media_library_state.ts";
import "./library_row.css";

/** An entry of a folder. */
export function LibraryRow({ item }: { readonly item: LibraryItem }) {
  const library = mediaLibraryState();
  return (
    <div class="library-row">
      <button type="button" class="library-row__entry" onClick={() => void library.play(item)}>
        <LibraryPicture item={item} />
        <span class="library-row__texts">
          <span class="library-row__title">{item.title}</span>
          <span class="library-row__line">
            {folderText(item.collection)} · {detailsLine(item)}
          </span>
        </span>
      </button>
      <CastMediumButton disabled={library.busyPaths.value.has(item.path)} onTap={() => void library.cast(item)} />
    </div>
  );
}
