import { parseHlsAttributes } from "../../../../src/shared/hls/hls_lines.ts";

/** Gives each address that a playlist names the one under which the receiver asks for it. */
export type Rename = (address: string) => string;

/** Null takes the attribute away. The value is written as it is given, with its quotes. */
export function withAttribute(line: string, name: string, value: string | null): string {
  const start = line.indexOf(":") + 1;
  const others = line
    .slice(start)
    .match(/(?<![A-Z0-9-])[A-Z0-9-]+=("[^"]*"|[^,]*)/g)
    ?.filter((attribute) => !attribute.startsWith(`${name}=`));
  return line.slice(0, start) + [...(others ?? []), ...(value === null ? [] : [`${name}=${value}`])].join(",");
}

/** Addresses that aren't on the web, such as keys written out in full, stay. */
export function withRenamedUri(line: string, resolve: (uri: string) => string | null, rename: Rename): string {
  const uri = parseHlsAttributes(line).get("URI");
  const address = uri ? resolve(uri) : null;
  return address === null ? line : withAttribute(line, "URI", `"${rename(address)}"`);
}
