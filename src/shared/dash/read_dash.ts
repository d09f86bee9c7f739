import { longestServedAddress, webAddress } from "../web_address.ts";
import { childrenOf, localName, readXml, type XmlElement } from "../xml/read_xml.ts";
import { isLiveType } from "./dash_start.ts";

type DashTrackKind = "video" | "audio" | "text" | "image";

/** Numbers are null when they are missing or unreadable. */
export interface DashRepresentation {
  readonly id: string | null;
  readonly kind: DashTrackKind;
  readonly mimeType: string | null;
  readonly codecs: string | null;
  /** Bits per second. */
  readonly bandwidth: number | null;
  readonly width: number | null;
  readonly height: number | null;
  /** Whether bandwidth and sizes are numbers, as far as they are there. */
  readonly isReadable: boolean;
  /** As it is written, such as "25" or "30000/1001". */
  readonly frameRate: string | null;
  /** Of a sound. */
  readonly channels: number | null;
  readonly language: string | null;
  /** Itself and those around it up to the outermost, which say what it doesn't. */
  readonly elements: readonly XmlElement[];
  /** The manifest's own. */
  readonly manifestAddress: string;
  /** Where the addresses around it start from. */
  readonly outerBase: string;
  /** How long its part of the film is. */
  readonly periodSeconds: number | null;
}

/** One track in all its qualities. */
export interface DashSet {
  readonly kind: DashTrackKind;
  readonly name: string | null;
  readonly language: string | null;
  /** Such as "main", "commentary" or "forced-subtitle". */
  readonly roles: readonly string[];
  readonly isForced: boolean;
  readonly isProtected: boolean;
  /** A set without any stands for itself. */
  readonly representations: readonly DashRepresentation[];
}

export interface DashPeriod {
  readonly durationSeconds: number | null;
  readonly sets: readonly DashSet[];
}

export interface DashManifest {
  readonly isLive: boolean;
  readonly durationSeconds: number | null;
  readonly periods: readonly DashPeriod[];
}

/** One that stands for thousands of qualities is read for each of them. */
const longestValue = 200;
const longestNumber = 32;

/** Fails with a `SyntaxError` when the text is no DASH manifest. */
export function readDash(text: string, address: string): DashManifest {
  const root = readXml(text);
  if (localName(root.name) !== "MPD") throw new SyntaxError("This is no DASH manifest");
  const elements = childrenOf(root, "Period");
  const told = parseIsoDuration(root.attributes.mediaPresentationDuration);
  const times = periodTimes(elements, told);
  const filmBase = baseIn(root, address);
  return {
    isLive: isLiveType(root.attributes.type),
    durationSeconds: told ?? times.at(-1)?.end ?? null,
    periods: elements.map((period, place) => {
      const { start, end } = times[place]!;
      const durationSeconds = end === null ? null : end - start;
      const common = { manifestAddress: address, periodSeconds: durationSeconds };
      const base = baseIn(period, filmBase);
      const sets = childrenOf(period, "AdaptationSet").map((set) => setOf([set, period, root], base, common));
      return { durationSeconds, sets };
    }),
  };
}

/** Seconds from the beginning of the film. A part lasts until the next one begins. */
function periodTimes(periods: readonly XmlElement[], filmSeconds: number | null) {
  const starts = periods.map(({ attributes }) => parseIsoDuration(attributes.start));
  let next = 0;
  return periods.map(({ attributes }, place) => {
    const start = starts[place] ?? next;
    const length = parseIsoDuration(attributes.duration);
    const following = place === periods.length - 1 ? filmSeconds : starts[place + 1]!;
    const end = length === null ? following : start + length;
    next = end ?? start;
    return { start, end };
  });
}

type Common = Pick<DashRepresentation, "manifestAddress" | "periodSeconds">;

function setOf(
  elements: readonly [set: XmlElement, ...around: XmlElement[]],
  outerBase: string,
  common: Common,
): DashSet {
  const [set] = elements;
  const base = baseIn(set, outerBase);
  const { contentType, mimeType, codecs, lang = null, label } = set.attributes;
  const setKind = dashTrackKind(contentType, mimeType, codecs);
  const inside = childrenOf(set, "Representation");
  const representations = (inside.length > 0 ? inside : [set]).map((element): DashRepresentation => {
    const about = (name: string) => (element.attributes[name] ?? set.attributes[name])?.slice(0, longestValue) ?? null;
    const numbers = [about("bandwidth"), about("width"), about("height")] as const;
    const [bandwidth, width, height] = numbers.map(integerOf) as [number | null, number | null, number | null];
    return {
      id: element.attributes.id ?? null,
      kind: dashTrackKind(element.attributes.contentType ?? setKind, about("mimeType"), about("codecs")),
      mimeType: about("mimeType"),
      codecs: about("codecs"),
      bandwidth,
      width,
      height,
      isReadable: numbers.every((text) => text === null || integerOf(text) !== null),
      frameRate: about("frameRate"),
      channels: channelsOf(element) ?? channelsOf(set),
      language: about("lang"),
      elements: element === set ? elements : [element, ...elements],
      outerBase: element === set ? outerBase : base,
      ...common,
    };
  });
  const roles = childrenOf(set, "Role").flatMap(({ attributes }) => attributes.value ?? []);
  return {
    kind: representations[0]!.kind,
    name: childrenOf(set, "Label")[0]?.text.trim() || label?.trim() || null,
    language: lang,
    roles,
    isForced: roles.some((role) => /^forced[-_]subtitle$/i.test(role)),
    isProtected: [set, ...inside].some((element) => childrenOf(element, "ContentProtection").some(isDrmMarker)),
    representations,
  };
}

/** Other ways of telling them aren't numbers. */
function channelsOf(element: XmlElement): number | null {
  const [told] = childrenOf(element, "AudioChannelConfiguration");
  return /^\d\d?$/.test(told?.attributes.value ?? "") ? Number(told!.attributes.value) : null;
}

/** Where the addresses of a representation start from; the file itself when it is a single one. */
export function dashBaseUrl({ elements, outerBase }: DashRepresentation): string {
  return baseIn(elements[0]!, outerBase);
}

function baseIn(element: XmlElement, outer: string): string {
  const address = childrenOf(element, "BaseURL")[0]?.text.trim();
  const base = address && address.length <= longestServedAddress && webAddress(address, outer)?.href;
  return base && base.length <= longestServedAddress ? base : outer;
}

function isDrmMarker({ attributes }: XmlElement): boolean {
  if (attributes.schemeIdUri?.trim()) return true;
  return Object.keys(attributes).some((name) => localName(name).toLowerCase().includes("default_kid"));
}

/** By what is said about a track: its content type, its MIME type and its codecs. */
export function dashTrackKind(...about: readonly (string | null | undefined)[]): DashTrackKind {
  const text = about
    .map((part) => (part ?? "").slice(0, longestValue))
    .join(" ")
    .toLowerCase();
  // Small pictures for the time line are neither sound nor text
  if (text.includes("image")) return "image";
  if (text.includes("video") || /\b(avc|hev|hvc|vp9|av01)/.test(text)) return "video";
  return text.includes("audio") || /\b(mp4a|opus|ac-3|ec-3)/.test(text) ? "audio" : "text";
}

/** Seconds; null for what isn't one, and for years and months, which have no certain length, but for none of them. */
export function parseIsoDuration(text: string | undefined): number | null {
  const found = duration.exec(text ?? "");
  if (!found) return null;
  const [days, hours, minutes, seconds] = found.slice(1).map((part) => Number(part ?? 0));
  return days! * 86_400 + hours! * 3600 + minutes! * 60 + seconds!;
}

const part = String.raw`(\d+(?:\.\d+)?)`;
const duration = new RegExp(`^P(?:0+Y)?(?:0+M)?(?:${part}D)?(?:T(?:${part}H)?(?:${part}M)?(?:${part}S)?)?$`, "i");

/** Null when it is missing or no whole number. */
export function integerOf(text: string | null | undefined): number | null {
  return text && text.length <= longestNumber && /^\s*[-+]?\d+\s*$/.test(text) ? Number(text) : null;
}
