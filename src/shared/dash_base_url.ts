import { webAddress } from "./web_address.ts";
import { childrenOf, type XmlElement } from "./xml/read_xml.ts";

/** Where addresses inside an element of a DASH manifest start from. */
export function dashBaseUrl(element: XmlElement, outer: string): string {
  const address = childrenOf(element, "BaseURL")[0]?.text.trim();
  return (address && webAddress(address, outer)?.href) || outer;
}
