import { dashBaseUrl } from "../../../../shared/dash_base_url.ts";
import { childrenOf, localName, readXml, type XmlElement } from "../../../../shared/xml/read_xml.ts";
import { UnsupportedMediaSourceException } from "../../unsupported_media_source.ts";

/** A set of qualities of one track, with the place of its addresses. */
export interface DashSet {
  readonly element: XmlElement;
  readonly base: string;
  /** A set without any stands for itself. */
  readonly representations: readonly XmlElement[];
  /** The part of the film that it belongs to. */
  readonly period: XmlElement | null;
}

export interface DashDocument {
  readonly root: XmlElement;
  /** In the order of the text. */
  readonly sets: readonly DashSet[];
}

export function readDashDocument(text: string, address: string): DashDocument {
  const root = parse(text);
  if (!root || localName(root.name) !== "MPD") {
    throw new UnsupportedMediaSourceException(
      "La respuesta no es un manifiesto DASH válido.",
      "The answer is not a valid DASH manifest.",
    );
  }
  return { root, sets: [...setsIn(root, address, null)] };
}

function parse(text: string): XmlElement | null {
  try {
    return readXml(text);
  } catch {
    return null;
  }
}

function* setsIn(element: XmlElement, outer: string, period: XmlElement | null): Generator<DashSet> {
  const name = localName(element.name);
  const base = dashBaseUrl(element, outer);
  if (name === "AdaptationSet") {
    const representations = childrenOf(element, "Representation");
    yield { element, base, period, representations: representations.length > 0 ? representations : [element] };
  } else for (const child of element.children) yield* setsIn(child, base, name === "Period" ? element : period);
}

/** Of one of the set's qualities. */
export function representationBase({ element, base }: DashSet, representation: XmlElement): string {
  return representation === element ? base : dashBaseUrl(representation, base);
}

/** Null when it is missing or no whole number. */
export function integerAttribute(element: XmlElement, name: string): number | null {
  const text = element.attributes[name] ?? "";
  return /^\s*[-+]?\d+\s*$/.test(text) ? Number(text) : null;
}

/** Seconds; null for what isn't one, and for years, months and weeks. */
export function parseIsoDuration(text: string | undefined): number | null {
  const number = String.raw`(\d+(?:\.\d+)?)`;
  const pattern = new RegExp(`^P(?:${number}D)?(?:T(?:${number}H)?(?:${number}M)?(?:${number}S)?)?$`, "i");
  const found = pattern.exec(text ?? "");
  if (!found) return null;
  const [days, hours, minutes, seconds] = found.slice(1).map((part) => Number(part ?? 0)) as [
    number,
    number,
    number,
    number,
  ];
  return days * 86_400 + hours * 3600 + minutes * 60 + seconds;
}

export type DashTrackKind = "video" | "audio" | "text";

export function dashTrackKind(...about: readonly (string | null | undefined)[]): DashTrackKind {
  const text = about
    .map((part) => part ?? "")
    .join(" ")
    .toLowerCase();
  if (text.includes("video") || /\b(avc|hev|hvc|vp9|av01)/.test(text)) return "video";
  return text.includes("audio") || /\b(mp4a|opus|ac-3|ec-3)/.test(text) ? "audio" : "text";
}
