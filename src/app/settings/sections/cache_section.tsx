import { useEffect } from "preact/hooks";
import { find } from "../../../services/registry.ts";
import { BookmarkRemoveIcon, HistoryIcon, pick } from "../../../ui_kit/index.ts";
import { type ClearableList, clearLabel, requestFavHistCounts } from "../cache_cleanup_controller.ts";
import { SettingsActionRow } from "../rows/settings_rows.tsx";
import { SettingsSection } from "../rows/settings_section.tsx";

export function CacheSection() {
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
  const count = controller.counts[list].value;
  return (
    <SettingsActionRow
      icon={list === "favs" ? BookmarkRemoveIcon : HistoryIcon}
      title={clearLabel(list, count)}
      onTap={count > 0 ? () => void controller.confirmAndClearList(list, count) : undefined}
    />
  );
}
