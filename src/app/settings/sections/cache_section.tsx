/*
 * Shows one row each for emptying the favourites and the history, with the number of entries in
 * its label.
 */
import { useEffect } from "preact/hooks";
import { find } from "../../../services/registry.ts";
import { BookmarkRemoveIcon, HistoryIcon, pick, SettingsActionRow, SettingsSection } from "../../../ui_kit/index.ts";
import { type ClearableList, clearLabel, requestFavHistCounts } from "../cache_cleanup_controller.ts";

export function CacheSection() {
  // Asks once on mounting; the answers arrive later through the controller's signals.
  useEffect(requestFavHistCounts, []);
  return (
    <SettingsSection title={pick("Caché", "Cache")}>
      <ClearRow list="favs" />
      <ClearRow list="hist" />
    </SettingsSection>
  );
}

function ClearRow({ list }: { readonly list: ClearableList }) {
  const controller = find("cacheCleanupController");
  // Reading the signal here redraws the row when the core answers. At 0, also before the first
  // answer, the row has no tap action.
  const count = controller.counts[list].value;
  return (
    <SettingsActionRow
      icon={list === "favs" ? BookmarkRemoveIcon : HistoryIcon}
      title={clearLabel(list, count)}
      onTap={count > 0 ? () => void controller.confirmAndClearList(list, count) : undefined}
    />
  );
}
