import { type Asked, jsonReply, notFound, type Reply, textReply } from "../reply.ts";
import { languageOfText, translateLine } from "./translate.ts";

/**
 * Answers "/translation/translate_a/single?tl=LANGUAGE&q=LINES" in the shape of the public service: a list of
 * [translated, original] for each line, with the line's end.
 */
export function translationReply({ url }: Asked): Reply {
  if (url.pathname !== "/translation/translate_a/single") return notFound;
  const into = url.searchParams.get("tl");
  if (into !== "es" && into !== "en") return textReply("Only Spanish and English are spoken here", "text/plain", 400);
  const text = url.searchParams.get("q") ?? "";
  const from = languageOfText(text);
  const lines = text.split("\n");
  const segments = lines.map((line, index) => {
    const end = index < lines.length - 1 ? "\n" : "";
    return [(from === into ? line : translateLine(line, into)) + end, line + end];
  });
  return jsonReply([segments, null, from]);
}
