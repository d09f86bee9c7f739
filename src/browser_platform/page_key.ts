import { pageKeyName } from "../shared/page_key.ts";

/** What the host's opening address left here; null when the browser has dropped it. */
export function pageKey(): string | null {
  return localStorage.getItem(pageKeyName);
}

/** For requests that do more than read. */
export function pageKeyHeaders(): Record<string, string> {
  return { [pageKeyName]: pageKey() ?? "" };
}
