import { XMLParser } from "fast-xml-parser";

export interface XmlElement {
  readonly name: string;
  readonly attributes: Readonly<Record<string, string | undefined>>;
  readonly children: readonly XmlElement[];
  readonly text: string;
}

/** What the parser makes of a node: its name with its content, beside its attributes. */
type ParsedNode = { readonly ":@"?: Record<string, string>; readonly "#text"?: string } & {
  readonly [name: string]: unknown;
};

const parser = new XMLParser({
  preserveOrder: true,
  ignoreAttributes: false,
  attributeNamePrefix: "",
  ignoreDeclaration: true,
  ignorePiTags: true,
  parseTagValue: false,
  parseAttributeValue: false,
  htmlEntities: true,
});

/**
 * The outermost element. Texts from strangers may be read: entities of their own are refused. What is left open at the end
 * counts as closed there.
 */
export function readXml(text: string): XmlElement {
  if (/<!DOCTYPE/i.test(text)) throw new SyntaxError("XML with a document type is refused");
  const root = (parser.parse(text) as ParsedNode[]).map(elementOf).find((element) => element !== null);
  if (!root) throw new SyntaxError("There is no XML");
  return root;
}

/** Without the prefix that stands for its vocabulary. */
export function localName(name: string): string {
  return name.slice(name.indexOf(":") + 1);
}

export function childrenOf(element: XmlElement, name: string): XmlElement[] {
  return element.children.filter((child) => localName(child.name) === name);
}

function elementOf(node: ParsedNode): XmlElement | null {
  const name = Object.keys(node).find((key) => key !== ":@");
  if (name === undefined || name === "#text") return null;
  const content = node[name] as ParsedNode[];
  return {
    name,
    attributes: node[":@"] ?? {},
    children: content.map(elementOf).filter((element) => element !== null),
    text: content.map((part) => part["#text"] ?? "").join(""),
  };
}
