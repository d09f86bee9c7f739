import { type ComponentChildren, h } from "preact";
import { decodeCueText, withoutCueCodes } from "../../shared/subtitles/cue_text.ts";

const tag = /<(\/?)([a-z]+)(?![a-z])([^<>]*)>/gi;
/** Views within views can't be as deep as a text made to break them. */
const deepestMark = 20;

/** Only what subtitles may say about their looks becomes an element; every other tag is left out. */
export function subtitleMarkup(text: string): ComponentChildren {
  const line = withoutCueCodes(text);
  type Open = { name: string; color: string | null; children: ComponentChildren[] };
  const stack: Open[] = [{ name: "", color: null, children: [] }];
  const top = () => stack.at(-1)!;
  const close = () => {
    const { name, color, children } = stack.pop()!;
    top().children.push(name === "font" ? h("span", { style: { color } }, children) : h(name, null, children));
  };
  let from = 0;
  for (const found of line.matchAll(tag)) {
    top().children.push(decodeCueText(line.slice(from, found.index)));
    from = found.index + found[0].length;
    const name = found[2]!.toLowerCase();
    if (name === "br") top().children.push(<br />);
    if (!["i", "b", "u", "font"].includes(name)) continue;
    if (!found[1]) {
      if (stack.length > deepestMark) continue;
      const color = /\bcolor\s*=\s*["']?(#[0-9a-f]{3,8}|[a-z]+)\b/i.exec(found[3]!)?.[1] ?? null;
      stack.push({ name, color, children: [] });
    } else if (stack.some((open) => open.name === name)) {
      while (top().name !== name) close();
      close();
    }
  }
  top().children.push(decodeCueText(line.slice(from)));
  while (stack.length > 1) close();
  return stack[0]!.children;
}
