/*
 * Cuts style and svg elements, and scripts on request, out of HTML text.
 */
import { replaceClosed } from "../../shared/replace_closed.ts";

/**
 * The lazy match ends at the first closing tag, so text between two style elements stays.
 */
const styles = /<style\b[\s\S]*?<\/style>/g;
const drawings = /<svg\b[\s\S]*?<\/svg>/g;
const scripts = /<script\b[\s\S]*?<\/script>/g;
const nothing = () => "";

/** Leaves out what nobody looks for in a page's text. */
export function stripPageHtml(text: string, removeScripts: boolean): string {
  const stripped = replaceClosed(replaceClosed(text, "</style>", styles, nothing), "</svg>", drawings, nothing);
  return removeScripts ? replaceClosed(stripped, "</script>", scripts, nothing) : stripped;
}
