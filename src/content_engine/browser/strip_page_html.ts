const styles = /<style\b[^<]*(?:(?!<\/style>)<[^<]*)*<\/style>/g;
const drawings = /<svg\b[^<]*(?:(?!<\/svg>)<[^<]*)*<\/svg>/g;
const scripts = /<script\b[^<]*(?:(?!<\/script>)<[^<]*)*<\/script>/g;

/** Leaves out what nobody looks for in a page's text. */
export function stripPageHtml(text: string, removeScripts: boolean): string {
  const stripped = text.replace(styles, "").replace(drawings, "");
  return removeScripts ? stripped.replace(scripts, "") : stripped;
}
