/*
 * Shows the application's sites as radio options in two groups, films and series before torrents.
 * Each site carries its index in the whole list through the grouping, and that index is compared
 * with the selection and handed to the caller.
 */
import { find } from "../../../services/registry.ts";
import { isTorrentSite } from "../../../shared/items/index.ts";
import { pick, RadioOptionRow } from "../../../ui_kit/index.ts";
import "./site_picker_list.css";

interface SitePickerListProps {
  /** In the order of the application's sites; -1 for none. */
  readonly selectedIndex: number;
  readonly onPick: (index: number) => void;
  /** Closes the sheet around the list. */
  readonly close: () => void;
}

export function SitePickerList({ selectedIndex, onPick, close }: SitePickerListProps) {
  // The index is taken before the filters. With a film site, a torrent site and another film site,
  // the first group holds 0 and 2 and the second holds 1.
  const sites = [...find("appStateController").sites.values()].map((site, index) => ({ site, index }));
  const groups = [
    { title: pick("Películas y series", "Movies and series"), sites: sites.filter(({ site }) => !isTorrentSite(site)) },
    { title: "Torrents", sites: sites.filter(({ site }) => isTorrentSite(site)) },
  ];
  // A group without sites is left out together with its heading.
  return (
    <div class="site-picker-list" role="radiogroup" aria-label={pick("Elige una opción", "Choose an option")}>
      <h2 class="site-picker-list__title">{pick("Elige una opción", "Choose an option")}</h2>
      {groups
        .filter((group) => group.sites.length > 0)
        .map((group) => (
          <section key={group.title}>
            <h3 class="site-picker-list__group">{group.title}</h3>
            {group.sites.map(({ site, index }) => (
              <RadioOptionRow
                key={site.id}
                viewKey={site.id}
                isChecked={index === selectedIndex}
                label={site.name}
                detail={site.sublabel || null}
                onTap={() => {
                  // The sheet is told to close before the choice is reported.
                  close();
                  onPick(index);
                }}
              />
            ))}
          </section>
        ))}
    </div>
  );
}
