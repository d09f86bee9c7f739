/*
 * Gathers what `dataSourceForOption` needs from the request, the application state and the torrent
 * choices. The kept subtitles are awaited first, as one of its arguments; when they can't be read
 * the list is empty, and the source is made all the same.
 */
import type { TarvixDataSource } from "../../player_kit/sources/data_source.ts";
import { find } from "../../services/registry.ts";
import { titleIdentityKey } from "../../shared/items/index.ts";
import { dataSourceForOption, writeOptionFile } from "../native/data_source_for_option.ts";
import { keptTranslationSources } from "../title/kept_translations.ts";
import type { TorrentFileSwitcher } from "../title/torrent_file_switcher.ts";
import type { PlayRequest } from "./title_player.ts";

/** What a player takes, with the translated subtitles that are kept for the title. */
export async function sourceForPlayer(
  { option, medium, manifest }: PlayRequest,
  { fileIndexByUrl }: TorrentFileSwitcher,
  onPage: boolean,
): Promise<TarvixDataSource> {
  const { isTv, forcedQuality } = find("appStateController");
  // `forcedQuality` is read before that wait, so a change during it no longer counts.
  return dataSourceForOption(option, {
    isTv,
    qualityFirst: forcedQuality.peek(),
    fileIndexByUrl,
    manifest,
    titleKey: medium.item && titleIdentityKey(medium.item),
    writeTempFile: writeOptionFile,
    extraSubtitles: await keptTranslationSources(medium.item, { withLanguage: onPage }),
  });
}
