const partNames = [
  "href",
  "origin",
  "protocol",
  "username",
  "password",
  "host",
  "hostname",
  "port",
  "pathname",
  "search",
  "hash",
] as const;

const partsOf = (url: URL) => Object.fromEntries(partNames.map((name) => [name, url[name]]));

/** What the sandbox's `URL` and `URLSearchParams` are built on. Arguments and answers travel as JSON. */
export const addressFunctions = {
  /** Null when it is no address. */
  parse(text: string, base: string | null) {
    const url = URL.parse(text, base ?? undefined);
    return url && partsOf(url);
  },
  change(href: string, part: Exclude<(typeof partNames)[number], "origin">, value: string) {
    const url = new URL(href);
    url[part] = value;
    return partsOf(url);
  },
  pairsOf: (query: string) => [...new URLSearchParams(query)],
  queryOf: (pairs: [string, string][]) => new URLSearchParams(pairs).toString(),
} as const;
