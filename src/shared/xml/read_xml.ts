import { decodeXML } from "entities/decode";
import { type XmlAttribute, xmlPieces } from "./xml_pieces.ts";

export interface XmlElement {
  readonly name: string;
  readonly attributes: Readonly<Record<string, string | undefined>>;
  readonly children: readonly XmlElement[];
  /** Without that of its children. */
  readonly text: string;
}

interface OpenElement extends XmlElement {
  readonly children: OpenElement[];
  text: string;
}

/**
 * The outermost element. Texts from strangers may be read: the time that it takes grows with their length, and entities of
 * their own are refused. What is left open at the end counts as closed there.
 */
export function readXml(text: string): XmlElement {
  let root: OpenElement | null = null;
  const open: OpenElement[] = [];
  for (const piece of xmlPieces(text)) {
    const parent = open.at(-1);
    if (piece.kind === "text") {
      if (!parent) continue;
      const letters = text.slice(piece.start, piece.end);
      parent.text += piece.isPlain ? letters : decodeXML(letters);
    } else if (piece.kind === "close") open.pop();
    else {
      const { name, isEmpty } = piece;
      const element = { name, attributes: attributesOf(text, piece.attributes), children: [], text: "" };
      if (parent) parent.children.push(element);
      else root ??= element;
      if (!isEmpty) open.push(element);
    }
  }
  if (!root) throw new SyntaxError("There is no XML");
  return root;
}

function attributesOf(text: string, places: readonly XmlAttribute[]): Record<string, string> {
  const attributes: Record<string, string> = {};
  for (const { name, start, end } of places) attributes[name] = decodeXML(text.slice(start, end));
  return attributes;
}

/** Without the prefix that stands for its vocabulary. */
export function localName(name: string): string {
  return name.slice(name.indexOf(":") + 1);
}

const fewChildren = 8;
/** Of elements with many children, which many others may ask for the same few. */
const sortedChildren = new WeakMap<XmlElement, ReadonlyMap<string, readonly XmlElement[]>>();

export function childrenOf(element: XmlElement, name: string): readonly XmlElement[] {
  const { children } = element;
  if (children.length <= fewChildren) return children.filter((child) => localName(child.name) === name);
  const sorted = sortedChildren.get(element) ?? Map.groupBy(children, (child) => localName(child.name));
  sortedChildren.set(element, sorted);
  return sorted.get(name) ?? [];
}
