/*
 * Draws the filter, the count of entries that pass it, the layout switch and the refresh button.
 * It holds no state: the controls read from and write to the MediaLibraryState they are given, and
 * the signals read here redraw the toolbar.
 */
import { AppsIcon, DropDown, FolderIcon, PillButton, pick, RefreshIcon } from "../../../ui_kit/index.ts";
import { type LibraryFilter, libraryFilters, type MediaLibraryState } from "./media_library_state.ts";

/**
 * Functions rather than strings, so that the language is chosen at each drawing; the Record type
 * makes a filter without a text a type error.
 */
const filterTexts: Readonly<Record<LibraryFilter, () => string>> = {
  all: () => pick("Videos y audios", "Videos and audio"),
  video: () => pick("Solo videos", "Videos only"),
  audio: () => pick("Solo audios", "Audio only"),
};

export function LibraryToolbar({ library }: { readonly library: MediaLibraryState }) {
  const layout = library.layout.value;
  return (
    <div class="media-library__toolbar" data-focus-group="nearest">
      <DropDown
        label={pick("Mostrar", "Show")}
        value={library.filter.value}
        options={libraryFilters.map((value) => ({ value, label: filterTexts[value]() }))}
        onChange={(filter) => {
          // Kept in memory only, unlike the layout, which `setLayout` also stores in the
          // preferences.
          library.filter.value = filter;
        }}
      />
      <span class="media-library__count">{library.filteredItems.value.length}</span>
      <PillButton
        look={layout === "grid" ? "tonal" : "plain"}
        icon={AppsIcon}
        name={pick("Cuadrícula", "Grid")}
        pressed={layout === "grid"}
        onTap={() => library.setLayout("grid")}
      />
      <PillButton
        look={layout === "folders" ? "tonal" : "plain"}
        icon={FolderIcon}
        name={pick("Carpetas", "Folders")}
        pressed={layout === "folders"}
        onTap={() => library.setLayout("folders")}
      />
      <PillButton
        look="plain"
        icon={RefreshIcon}
        name={pick("Actualizar", "Refresh")}
        busy={library.loading.value}
        onTap={() => void library.load()}
      />
    </div>
  );
}
