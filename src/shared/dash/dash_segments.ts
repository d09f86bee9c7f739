import { longestServedAddress, webAddress } from "../web_address.ts";
import { childrenOf, type XmlElement } from "../xml/read_xml.ts";
import { type DashRepresentation, dashBaseUrl, integerOf } from "./read_dash.ts";

/** A file, or a range of its bytes. */
interface DashSegment {
  readonly url: string;
  readonly rangeStart: number | null;
  readonly rangeLength: number | null;
  /** From the beginning of its period; both null for what stands before the first one, and for a whole film. */
  readonly startSeconds: number | null;
  readonly durationSeconds: number | null;
}

/** Why the segments can't be told. */
export type DashFaultCode = "noMedia" | "noLength" | "indexOnly" | "notWeb";

export class DashFault extends Error {
  readonly code: DashFaultCode;

  constructor(code: DashFaultCode) {
    super(code);
    this.code = code;
  }
}

/** The sound often lasts a moment longer than the pictures, which have no segment for it then. */
const longestRestSeconds = 0.1;
/** "$$" stands for the sign itself. */
const variable = /(\$(?:(?:RepresentationID|Bandwidth|Number|Time)(?:%0\d+d)?)?\$)/g;
const mostDigits = 32;

/**
 * All that has to be fetched for a representation, in the order of the film. They are made as they are asked for: a short
 * text can promise billions of them. Fails with a `DashFault`.
 */
export function* dashSegments(representation: DashRepresentation): Generator<DashSegment> {
  const base = dashBaseUrl(representation);
  const list = describedBy(representation.elements, "SegmentList");
  let isListed = false;
  for (const segment of list ? segmentsOfList(list, base, representation.periodSeconds) : []) {
    isListed = true;
    yield segment;
  }
  if (isListed) return;
  const template = describedBy(representation.elements, "SegmentTemplate");
  if (template) yield* expandSegmentTemplate(template, base, representation);
  else if (base !== representation.manifestAddress && !base.endsWith("/")) yield segmentAt(base);
  else throw new DashFault("indexOnly");
}

/** What the representation says about its segments, and where it is silent, those around it. */
interface Description {
  about(attribute: string): string | undefined;
  /** It has the inner elements. */
  readonly element: XmlElement;
}

function describedBy(elements: readonly XmlElement[], name: string): Description | null {
  const found = elements.flatMap((element) => childrenOf(element, name)[0] ?? []);
  const [nearest] = found;
  if (!nearest) return null;
  return {
    about: (attribute) => found.find(({ attributes }) => attributes[attribute] !== undefined)?.attributes[attribute],
    element: found.find(({ children }) => children.length > 0) ?? nearest,
  };
}

function segmentAt(url: string, range?: string, time?: SegmentTime): DashSegment {
  const [, first, last] = /^\s*(\d+)-(\d+)\s*$/.exec(range ?? "") ?? [];
  return {
    url,
    rangeStart: first === undefined ? null : Number(first),
    rangeLength: first === undefined ? null : Number(last) - Number(first) + 1,
    startSeconds: time?.startSeconds ?? null,
    durationSeconds: time?.durationSeconds ?? null,
  };
}

/** What has no address of its own is a range of the file that the base names. */
function* segmentsOfList(list: Description, base: string, periodSeconds: number | null): Generator<DashSegment> {
  const { sourceURL, range } = childrenOf(list.element, "Initialization")[0]?.attributes ?? {};
  if (sourceURL !== undefined || range !== undefined) yield segmentAt(resolved(sourceURL ?? "", base), range);
  const times = segmentTimes(list, periodSeconds);
  for (const { attributes } of childrenOf(list.element, "SegmentURL")) {
    const { media, mediaRange } = attributes;
    const time = times?.next().value ?? undefined;
    if (media !== undefined || mediaRange !== undefined) yield segmentAt(resolved(media ?? "", base), mediaRange, time);
  }
}

function* expandSegmentTemplate(
  template: Description,
  base: string,
  representation: DashRepresentation,
): Generator<DashSegment> {
  const [media, initialization] = [template.about("media"), template.about("initialization")];
  if (!media) throw new DashFault("noMedia");
  const first = integerOf(template.about("startNumber")) ?? 1;
  if (initialization) yield segmentAt(fillSegmentTemplate(initialization, base, representation)(first, 0));
  const times = segmentTimes(template, representation.periodSeconds);
  if (!times) throw new DashFault("noLength");
  const fill = fillSegmentTemplate(media, base, representation);
  let number = first;
  for (const time of times) yield segmentAt(fill(number++, time.ticks), undefined, time);
}

interface SegmentTime {
  /** By the track's own clock. */
  readonly ticks: number;
  readonly startSeconds: number;
  readonly durationSeconds: number;
}

/** Null when nothing tells them. */
function segmentTimes({ about, element }: Description, periodSeconds: number | null): Generator<SegmentTime> | null {
  const timescale = Math.max(1, integerOf(about("timescale")) ?? 1);
  const [timeline] = childrenOf(element, "SegmentTimeline");
  if (timeline) {
    return timesOfLine(timeline, timescale, integerOf(about("presentationTimeOffset")) ?? 0, periodSeconds);
  }
  const duration = integerOf(about("duration")) ?? 0;
  return duration > 0 && periodSeconds !== null ? timesOfEqual(duration, timescale, periodSeconds) : null;
}

function* timesOfEqual(duration: number, timescale: number, periodSeconds: number): Generator<SegmentTime> {
  const count = segmentCount(periodSeconds * timescale, duration, timescale);
  const durationSeconds = duration / timescale;
  for (let index = 0; index < count; index++) {
    yield { ticks: index * duration, startSeconds: index * durationSeconds, durationSeconds };
  }
}

function* timesOfLine(
  timeline: XmlElement,
  timescale: number,
  offset: number,
  periodSeconds: number | null,
): Generator<SegmentTime> {
  const runs = childrenOf(timeline, "S");
  const end = periodSeconds === null ? null : periodSeconds * timescale + offset;
  let ticks = 0;
  for (const [place, { attributes }] of runs.entries()) {
    const duration = integerOf(attributes.d) ?? 0;
    if (duration <= 0) continue;
    ticks = integerOf(attributes.t) ?? ticks;
    const repeats = integerOf(attributes.r) ?? 0;
    const until = integerOf(runs[place + 1]?.attributes.t) ?? end ?? ticks;
    const count = repeats < 0 ? segmentCount(until - ticks, duration, timescale) : repeats + 1;
    for (let index = 0; index < count; index++) {
      yield { ticks, startSeconds: (ticks - offset) / timescale, durationSeconds: duration / timescale };
      ticks += duration;
    }
  }
}

/** How many are needed to fill the length; never none. */
function segmentCount(length: number, duration: number, timescale: number): number {
  return Math.max(1, Math.ceil((length - longestRestSeconds * timescale) / duration));
}

/** Tells the address of each segment. Padded times and rates aren't known: they stay as they are written. */
function fillSegmentTemplate(template: string, base: string, { id, elements }: DashRepresentation) {
  const rate = elements.find(({ attributes }) => attributes.bandwidth !== undefined)?.attributes.bandwidth;
  const fixed: Readonly<Record<string, string>> = { $RepresentationID$: id ?? "", $Bandwidth$: rate ?? "" };
  if ([template, ...Object.values(fixed)].some(({ length }) => length > longestServedAddress))
    throw new DashFault("notWeb");
  const ofTrack = template.replace(variable, (whole) => fixed[whole]?.replaceAll("$", "%24") ?? whole);
  // Numbers don't change what an address means, so that it is resolved once for all segments
  const parts = resolved(ofTrack, base).split(variable).map(filling);
  return (number: number, time: number): string => {
    let address = "";
    for (const part of parts) address += typeof part === "string" ? part : part(number, time);
    return address;
  };
}

function filling(part: string): string | ((number: number, time: number) => string) {
  if (part === "$$") return "$";
  if (part === "$Time$") return (_, time) => `${time}`;
  const [isNumber, width = "0"] = /^\$Number(?:%0(\d+)d)?\$$/.exec(part) ?? [];
  const digits = Math.min(Number(width), mostDigits);
  return isNumber ? (number) => `${number}`.padStart(digits, "0") : part;
}

function resolved(address: string, base: string): string {
  const url = address.length > longestServedAddress ? null : webAddress(address, base);
  if (!url) throw new DashFault("notWeb");
  return url.href;
}
