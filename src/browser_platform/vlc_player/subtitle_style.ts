import { displayScale, type SubtitleStyle, standardStyle } from "../../ui_kit/index.ts";

/** The look of the subtitles, which the options of a player fix. Their size is in device pixels. */
export function readSubtitleStyle(options: readonly string[]): SubtitleStyle {
  const number = (name: string) => {
    const option = options.find((text) => text.startsWith(`${name}=`));
    return option === undefined ? null : Number.parseInt(option.slice(name.length + 1), 10);
  };
  const size = number("--freetype-fontsize");
  const color = number("--freetype-color");
  return {
    size: size === null ? standardStyle.size : size / displayScale(),
    color: color === null ? standardStyle.color : (0xff000000 | color) >>> 0,
  };
}
