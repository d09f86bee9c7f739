const prefix = "/media/";

/** Where a registered source is served: "source" as it is, "stream" converted. */
export function mediaPath(token: string, area: "source" | "stream"): string {
  return `${prefix}${token}/${area}`;
}

/** Null for every other path. */
export function readMediaPath(path: string): { token: string; area: string | undefined } | null {
  if (!path.startsWith(prefix)) return null;
  const [token = "", area] = path.slice(prefix.length).split("/");
  return { token, area };
}
