import { find } from "../services/registry.ts";

/** Remembers the page in front; the answered function tells whether it is still open. */
export function rememberPageInFront(): () => boolean {
  const { pages } = find("navigator");
  const key = pages.peek().at(-1)?.key;
  return () => pages.peek().some((page) => page.key === key);
}
