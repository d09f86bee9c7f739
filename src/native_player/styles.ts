import font from "@fontsource-variable/inter/wght.css?inline";

const sheets = import.meta.glob<string>(
  [
    "../ui_kit/theme/older_browsers.css",
    "../ui_kit/subtitles/*.css",
    "../player_kit/controls/**/*.css",
    "./controls/**/*.css",
  ],
  { query: "?inline", import: "default", eager: true },
);

/** Everything that the player's document needs to look right. */
export const styles = [font, ...Object.values(sheets)].join("\n");
