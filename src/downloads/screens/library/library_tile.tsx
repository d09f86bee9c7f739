/*
 * Draws one entry as a card that plays it when tapped, with a menu for playing or casting. The
 * actions run in the shared library state, which ignores an entry that is already busy and reports
 * failures itself, so the tile doesn't wait for them.
 */
import { findOrNull } from "../../../services/registry.ts";
import { CastIcon, MenuButton, MoreIcon, PlayIcon, pick } from "../../../ui_kit/index.ts";
import type { LibraryItem } from "../../engine/library/library_item.ts";
import { LibraryPicture } from "./library_picture.tsx";
import { detailsLine, folderText } from "./library_texts.ts";
import { mediaLibraryState } from "./media_library_state.ts";
import "./library_tile.css";

/** An entry in the grid. */
export function LibraryTile({ item }: { readonly item: LibraryItem }) {
  const library = mediaLibraryState();
  // Without a cast controller there is no menu at all, since the card itself already plays.
  const cast = findOrNull("castSessionController");
  return (
    <div class="library-tile">
      <button type="button" class="library-tile__card" onClick={() => void library.play(item)}>
        <LibraryPicture item={item} />
        <span class="library-tile__title">{item.title}</span>
        <span class="library-tile__line">{folderText(item.collection)}</span>
        <span class="library-tile__line">{detailsLine(item)}</span>
      </button>
      {cast && (
        <MenuButton
          class="library-tile__menu"
          small
          icon={MoreIcon}
          name={`${pick("Opciones de", "Options of")} ${item.title}`}
          entries={() => [
            { label: pick("Reproducir", "Play"), icon: PlayIcon, run: () => void library.play(item) },
            {
              label: pick("Enviar a TV", "Cast to TV"),
              icon: CastIcon,
              disabled: !cast.sessionConnected.peek(),
              // The session can end while the menu is open, so `cast` checks the connection again.
              run: () => void library.cast(item),
            },
          ]}
        />
      )}
    </div>
  );
}
