/*
 * Builds the configuration with which the player on the page shows its controls. The title,
 * details and colours are settled when it is made, whereas the overflow menu is a function that
 * looks at the page at each call. Both the menu and the action row work through the same page
 * controller and sheets, so they open the same things.
 */
import type { ComponentChildren } from "preact";
import {
  defaultControlsConfiguration,
  type PlayerMenuItem,
  type TarvixControlsConfiguration,
} from "../../../page_player/configuration/controls_configuration.ts";
import { IconButton } from "../../../player_kit/controls/icon_button.tsx";
import { find } from "../../../services/registry.ts";
import { episodeShortLabel } from "../../../shared/items/index.ts";
import { BackIcon, PlaylistIcon, pick, SourceIcon, themeGradient, VideoFileIcon } from "../../../ui_kit/index.ts";
import type { PlayerPageController } from "../../page/player_page_controller.ts";
import { type PageSheets, PlayerActionRow, type PlayerActionRowProps } from "./player_action_row.tsx";

/**
 * Takes the props of the action row too, since they are passed on to it.
 */
interface ControlsOptions extends PlayerActionRowProps {
  readonly optionTitle: string | null;
  /** For a TV. */
  readonly customControls: ComponentChildren;
}

/** The controls of the player on the page. */
export function controlsConfigurationFor(options: ControlsOptions): TarvixControlsConfiguration {
  const { page, sheets, optionTitle, customControls } = options;
  // Read with peek, so a caller that renders isn't subscribed to the item; a new title needs a new
  // configuration.
  const item = page.item.peek();
  const title = item?.title ?? null;
  // An option named like the title would say the same twice and is left out. "A" and "B" become "A
  // · B", one alone stands without the dot, and with neither the line is null.
  const details = [episodeShortLabel(item), optionTitle === title ? null : optionTitle];
  return {
    ...defaultControlsConfiguration,
    showControls: true,
    controlsTheme: "premium",
    customControls: find("appStateController").isTv && customControls,
    // What a torrent holds is known only later
    overflowMenuItems: () => menuItems(page, sheets),
    customLeading: <IconButton icon={BackIcon} label={pick("Volver", "Back")} press={() => void page.requestClose()} />,
    topBarActions: [<PlayerActionRow key="actions" page={page} sheets={sheets} />],
    title,
    optionTitle: details.filter(Boolean).join(" · ") || null,
    progressGradientColors: themeGradient(find("themeService").currentThemePair().dark.colorScheme),
  };
}

/**
 * The source entry is there for any title; the others depend on what plays and on the torrent at
 * the time of the call.
 */
function menuItems(page: PlayerPageController, sheets: PageSheets): readonly PlayerMenuItem[] {
  const items: PlayerMenuItem[] = [
    { icon: SourceIcon, title: pick("Fuente de video", "Video source"), onTap: sheets.showSources },
  ];
  if (page.item.value?.type === "episode") {
    items.push({ icon: PlaylistIcon, title: pick("Episodios", "Episodes"), onTap: sheets.showEpisodes });
  }
  if (page.hasTorrentFiles.value) {
    items.push({
      icon: VideoFileIcon,
      title: pick("Video del torrent", "Torrent video"),
      onTap: () => void page.openTorrentFiles(),
    });
  }
  return items;
}
