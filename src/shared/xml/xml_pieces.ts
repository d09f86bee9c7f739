/** Where the value of an attribute stands, as it is written. */
export interface XmlAttribute {
  readonly name: string;
  readonly nameStart: number;
  readonly start: number;
  readonly end: number;
}

interface Place {
  readonly start: number;
  /** Behind its last letter. */
  readonly end: number;
}

type XmlPiece =
  | (Place & {
      readonly kind: "open";
      readonly name: string;
      readonly attributes: readonly XmlAttribute[];
      /** It has no content, and no end of its own. */
      readonly isEmpty: boolean;
    })
  | (Place & { readonly kind: "close" })
  /** `isPlain`: nothing in it stands for another letter. */
  | (Place & { readonly kind: "text"; readonly isPlain: boolean });

const [space, doubleQuote, singleQuote, slash, equals, greater] = [0x20, 0x22, 0x27, 0x2f, 0x3d, 0x3e];
/** Those who read elements go into them one by one; no real document is as deep. */
const deepestElement = 100;
const nameStart = /[\p{L}_:]/uy;

/**
 * The tags and texts of a document in their order. The time that it takes grows with the length of the text, whatever
 * that is. Every element that isn't empty is closed, also when its end is missing. Documents with a type of their own are
 * refused, as they may define entities.
 */
export function* xmlPieces(text: string): Generator<XmlPiece> {
  const open: string[] = [];
  for (let at = 0; at < text.length; ) {
    if (text[at] !== "<") {
      const end = before(text, "<", at);
      yield { kind: "text", start: at, end, isPlain: false };
      at = end;
    } else if (text.startsWith("<!--", at)) at = behind(text, "-->", at + 4);
    else if (text.startsWith("<?", at)) at = behind(text, "?>", at + 2);
    else if (text.startsWith("<![CDATA[", at)) {
      const start = at + 9;
      const end = before(text, "]]>", start);
      yield { kind: "text", start, end, isPlain: true };
      at = end + 3;
    } else if (text[at + 1] === "/") {
      const end = behind(text, ">", at);
      const depth = open.lastIndexOf(text.slice(at + 2, end - 1).trim());
      while (depth >= 0 && open.length > depth) {
        open.pop();
        yield { kind: "close", start: at, end };
      }
      at = end;
    } else {
      nameStart.lastIndex = at + 1;
      if (!nameStart.test(text)) throw new SyntaxError("This is no XML, or has a document type");
      const tag = openingTag(text, at);
      yield tag;
      at = tag.end;
      if (!tag.isEmpty && open.push(tag.name) > deepestElement) throw new SyntaxError("This XML is too deep");
    }
  }
  for (const _ of open) yield { kind: "close", start: text.length, end: text.length };
}

function before(text: string, mark: string, from: number): number {
  const found = text.indexOf(mark, from);
  return found < 0 ? text.length : found;
}

function behind(text: string, mark: string, from: number): number {
  const found = text.indexOf(mark, from);
  return found < 0 ? text.length : found + mark.length;
}

function openingTag(text: string, start: number): Extract<XmlPiece, { kind: "open" }> {
  const attributes: XmlAttribute[] = [];
  let at = behindName(text, start + 1);
  const name = text.slice(start + 1, at);
  for (;;) {
    at = behindSpace(text, at);
    const code = text.charCodeAt(at);
    if (code === greater || at >= text.length) break;
    if (code === slash || code === equals) {
      at++;
      continue;
    }
    const isQuoted = code === doubleQuote || code === singleQuote;
    // A value without a name is passed over, with all that looks like the end of the tag in it
    const nameEnd = isQuoted ? at : behindName(text, at);
    let value = behindSpace(text, nameEnd);
    if (!isQuoted && text.charCodeAt(value) === equals) value = behindSpace(text, value + 1);
    const quote = text.charCodeAt(value);
    if (quote !== doubleQuote && quote !== singleQuote) {
      at = value;
      continue;
    }
    const end = before(text, text[value]!, value + 1);
    if (!isQuoted && end < text.length) {
      attributes.push({ name: text.slice(at, nameEnd), nameStart: at, start: value + 1, end });
    }
    at = end + 1;
  }
  const end = Math.min(at + 1, text.length);
  return { kind: "open", start, end, name, attributes, isEmpty: text.charCodeAt(at - 1) === slash };
}

function behindSpace(text: string, from: number): number {
  let at = from;
  while (text.charCodeAt(at) <= space) at++;
  return at;
}

function behindName(text: string, from: number): number {
  for (let at = from; at < text.length; at++) {
    const code = text.charCodeAt(at);
    if (code <= greater && (code <= space || isMark(code))) return at;
  }
  return text.length;
}

function isMark(code: number): boolean {
  return code === doubleQuote || code === singleQuote || code === slash || code === equals || code === greater;
}
