/*
 * Lets a TV user empty the favourites and the history. Mounting asks for the counts, which reach
 * the tiles later through the controller's signals and set their label, look and whether a tap
 * does anything.
 */
import { useEffect } from "preact/hooks";
import { find } from "../../../services/registry.ts";
import { DeleteSweepIcon, pick } from "../../../ui_kit/index.ts";
import { type ClearableList, clearLabel, requestFavHistCounts } from "../cache_cleanup_controller.ts";
import { TvGroup, TvSection, TvTileRow } from "./tv_group.tsx";
import { TvTile, TvTileContent } from "./tv_tile.tsx";

export function TvMaintenanceSection() {
  // Once for each mount; the tiles draw whatever counts the controller holds until the answer
  // comes.
  useEffect(requestFavHistCounts, []);
  return (
    <TvSection title={pick("Mantenimiento y caché", "Maintenance and cache")}>
      <TvGroup
        title={pick("Caché y limpieza", "Cache and cleanup")}
        note={pick(
          "Elimina elementos de las listas locales para optimizar o liberar espacio.",
          "Remove items from local lists to optimize or free up space.",
        )}
      >
        <TvTileRow>
          <ClearTile list="favs" />
          <ClearTile list="hist" />
        </TvTileRow>
      </TvGroup>
    </TvSection>
  );
}

/** Reachable without entries too, so that the focus stays where it is when the last one goes. */
function ClearTile({ list }: { readonly list: ClearableList }) {
  const controller = find("cacheCleanupController");
  const count = controller.counts[list].value;
  return (
    <TvTile
      look={count > 0 ? "danger" : "empty"}
      width={250}
      height={55}
      zoom={1.04}
      onTap={() => {
        // The tile stays focusable at zero, so the empty case has to be refused here. With
        // entries, the controller asks first and gets the count that was on the tile.
        if (count > 0) void controller.confirmAndClearList(list, count);
      }}
    >
      <TvTileContent icon={DeleteSweepIcon} text={clearLabel(list, count)} />
    </TvTile>
  );
}
