import { decodeXML } from "entities/decode";
import { escapeUTF8 } from "entities/escape";
import { longestServedAddress, webAddress } from "../../../../src/shared/web_address.ts";
import { localName } from "../../../../src/shared/xml/read_xml.ts";
import { xmlPieces } from "../../../../src/shared/xml/xml_pieces.ts";

/** Gives an address outside the film's own place the path under which the receiver asks for it. */
export type Place = (address: string) => string;

/** They lead somewhere else than what is played. */
const notForReceivers = /^(Location|PatchLocation)$/;
const longestSite = 300;
const addressAttribute = /^(media|initialization|index|sourceURL|bitstreamSwitching|xlink:href)$/;

interface OpenElement {
  readonly name: string;
  readonly start: number;
  /** Where its own bases start from. */
  readonly outerBase: string;
  /** Where the addresses in it start from; null as long as it has no base of its own. */
  ownBase: string | null;
}

const baseIn = ({ ownBase, outerBase }: OpenElement) => ownBase ?? outerBase;

/**
 * Has everything that a manifest names asked for here, and leaves the rest of its text as it is. Most addresses are
 * relative to a base, so that only the outermost bases and whole addresses are written anew.
 */
export function manifestForReceiver(text: string, address: string, place: Place): string {
  const written: string[] = [];
  let copied = 0;
  const replace = (start: number, end: number, by: string) => {
    written.push(text.slice(copied, start), by);
    copied = end;
  };
  const open: OpenElement[] = [];
  let hasPeriod = false;
  for (const piece of xmlPieces(text)) {
    const { start, end } = piece;
    const inner = open.at(-1);
    if (piece.kind === "close") {
      open.pop();
      if (notForReceivers.test(inner!.name)) replace(inner!.start, end, "");
    } else if (piece.kind === "text") {
      const owner = inner?.name === "BaseURL" && open.at(-2);
      const named = owner && addressIn(text, piece, owner.outerBase);
      if (!named) continue;
      const site = new URL("/", named.url).href;
      owner.ownBase ??= site.length <= longestSite ? site : owner.outerBase;
      const isOutermost = !hasPeriod;
      if (!named.isWhole && !isOutermost) continue;
      const here = place(named.url.href);
      replace(start, end, piece.isPlain ? here : escapeUTF8(here));
    } else {
      const name = localName(piece.name);
      const base = inner ? baseIn(inner) : address;
      if (name === "Period" && !hasPeriod) {
        hasPeriod = true;
        const tag = piece.name.replace("Period", "BaseURL");
        const folder = escapeUTF8(place(new URL(".", address).href));
        if (!inner?.ownBase) replace(start, start, `<${tag}>${folder}</${tag}>`);
      }
      for (const attribute of piece.attributes) {
        const named = addressAttribute.test(attribute.name) ? addressIn(text, attribute, base) : null;
        if (named?.isWhole) replace(attribute.start, attribute.end, escapeUTF8(place(named.url.href)));
      }
      if (!piece.isEmpty) open.push({ name, start, outerBase: base, ownBase: null });
    }
  }
  return written.join("") + text.slice(copied);
}

/** `isWhole`: it doesn't go on from the path of the base. */
function addressIn(text: string, { start, end }: { readonly start: number; readonly end: number }, base: string) {
  if (end - start > longestServedAddress) return null;
  const address = decodeXML(text.slice(start, end)).trim();
  const url = address === "" ? null : webAddress(address, base);
  return url && { url, isWhole: /^(https?:)?\//i.test(address) };
}
