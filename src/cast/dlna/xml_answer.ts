import type { HttpAnswer } from "../../platform/index.ts";
import { localName, type XmlElement } from "../../shared/xml/read_xml.ts";

/** For whole answers of devices; the longest that are known have a tenth of it. */
export const answerLimits = {
  connectTimeoutMs: 8000,
  receiveTimeoutMs: 8000,
  maxBytes: 1024 * 1024,
  followRedirects: false,
} as const;
export const answerTimeoutMs = 8000;

/** By the character set that the answer names. */
export async function answerText(answer: HttpAnswer): Promise<string> {
  const name = /charset\s*=\s*"?([^";\s]+)/i.exec(answer.headers["content-type"] ?? "")?.[1] ?? "utf-8";
  const bytes = await answer.bytes();
  try {
    return new TextDecoder(name).decode(bytes);
  } catch {
    return new TextDecoder().decode(bytes);
  }
}

/** The element and all in it, in the order of the text. */
export function* elementsOf(element: XmlElement): Generator<XmlElement> {
  yield element;
  for (const child of element.children) yield* elementsOf(child);
}

/** The trimmed text of the first element of that name, whatever its prefix; null without one. */
export function textOfFirst(elements: Iterable<XmlElement>, name: string): string | null {
  for (const element of elements) if (localName(element.name) === name) return element.text.trim();
  return null;
}
