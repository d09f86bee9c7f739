import { findOrNull } from "../../../services/registry.ts";
import { CastIcon, PillButton, pick } from "../../../ui_kit/index.ts";
import type { LibraryItem } from "../../engine/library/library_item.ts";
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
      <CastEntryButton item={item} />
    </div>
  );
}

function CastEntryButton({ item }: { readonly item: LibraryItem }) {
  const library = mediaLibraryState();
  const cast = findOrNull("castSessionController");
  if (!cast) return null;
  const isReady = cast.sessionConnected.value;
  return (
    <PillButton
      look="plain"
      icon={CastIcon}
      name={isReady ? pick("Enviar a TV", "Cast to TV") : pick("Conecta una TV primero", "Connect a TV first")}
      disabled={!isReady || library.busyPaths.value.has(item.path)}
      onTap={() => void library.cast(item)}
    />
  );
}
