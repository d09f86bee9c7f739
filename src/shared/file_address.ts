import { percentDecoded } from "./web_address.ts";

/** Of a file's path, also on Windows, where it may begin with a drive or the name of another computer. */
export function fileAddress(path: string): string {
  const plain = path.startsWith("/") ? path : path.replaceAll("\\", "/");
  const absolute = plain.startsWith("/") ? plain : `/${plain}`;
  const coded = absolute
    .split("/")
    .map(encodeURIComponent)
    .join("/")
    .replace(/^\/([a-z])%3A\//i, "/$1:/");
  return path.startsWith("\\\\") ? `file:${coded}` : `file://${coded}`;
}

/** The path that a "file:" address stands for; anything else stays as it is. */
export function pathOfFileAddress(place: string): string {
  const address = URL.parse(place);
  if (address?.protocol !== "file:") return place;
  const path = percentDecoded(address.pathname);
  if (address.host !== "") return `//${address.host}${path}`;
  return /^\/[a-z]:\//i.test(path) ? path.slice(1) : path;
}
