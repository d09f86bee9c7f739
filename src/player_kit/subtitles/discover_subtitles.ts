import { channelNames, platform } from "../../platform/index.ts";
import { errorText, log } from "../../shared/log.ts";
import { fileNameOfPlace } from "../sources/source_kinds.ts";
import type { TarvixSubtitlesSource } from "../sources/subtitle_source.ts";
import { subtitleSourcesFromPickedFiles } from "./picked_subtitles.ts";

/** None for what is no file that the application may look at. `path`: also the address of a document. */
export function discoverSubtitlesBesideFile(path: string): Promise<readonly TarvixSubtitlesSource[]> {
  return discoverSubtitlesInDirectory(path, fileNameOfPlace(path));
}

/** The subtitle files in a folder and those in it, the one that belongs to the video as the default. */
export async function discoverSubtitlesInDirectory(
  folder: string,
  videoName: string,
): Promise<readonly TarvixSubtitlesSource[]> {
  try {
    const request = { uri: folder, name: videoName };
    const found = await platform().channel(channelNames.player).invoke("discoverMediaSubtitles", request);
    return subtitleSourcesFromPickedFiles(found, videoName);
  } catch (error) {
    log(`No se pudieron buscar subtítulos locales: ${errorText(error)}`);
    return [];
  }
}
