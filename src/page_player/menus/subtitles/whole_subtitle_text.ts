import { dialogColors } from "../../../player_kit/controls/dark_colors.tsx";
import type { TarvixSubtitlesSource } from "../../../player_kit/sources/subtitle_source.ts";
import { readSourceSubtitleText } from "../../../player_kit/subtitles/source_text.ts";
import { workInDialog } from "../../../player_kit/subtitles/work_dialog.tsx";
import { pick } from "../../../ui_kit/index.ts";

/** "": there is none to be had. Null: the viewer didn't want to wait for its many pieces. */
export async function wholeSubtitleText(source: TarvixSubtitlesSource): Promise<string | null> {
  if (!source.segmented) return (await readSourceSubtitleText(source)) ?? "";
  return workInDialog({
    title: pick("Cargando subtítulo", "Loading subtitle"),
    colors: dialogColors(),
    work: async (signal, onProgress) => (await readSourceSubtitleText(source, { signal, onProgress })) ?? "",
  });
}
