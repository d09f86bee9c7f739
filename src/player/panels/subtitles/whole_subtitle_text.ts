import { pick } from "../../../ui_kit/index.ts";
import { dialogColors } from "../../controls/dark_colors.tsx";
import { readSourceSubtitleText } from "../../subtitles/source_text.ts";
import type { TarvixSubtitlesSource } from "../../subtitles/subtitle_source.ts";
import { workInDialog } from "../../subtitles/work_dialog.tsx";

/** "": there is none to be had. Null: the viewer didn't want to wait for its many pieces. */
export async function wholeSubtitleText(source: TarvixSubtitlesSource): Promise<string | null> {
  if (!source.segmented) return (await readSourceSubtitleText(source)) ?? "";
  return workInDialog({
    title: pick("Cargando subtítulo", "Loading subtitle"),
    colors: dialogColors(),
    work: async (signal, onProgress) => (await readSourceSubtitleText(source, { signal, onProgress })) ?? "",
  });
}
