/*
 * Works out which files or byte ranges make up one DASH track. The track's id leads back to its
 * set and representation, and then the first source that fits is used: a SegmentList with entries,
 * a SegmentTemplate, or the base address as a single file. Templates are expanded from a timeline
 * when there is one, otherwise from a fixed duration and the film's length. Addresses from lists
 * and templates go through resolved, which refuses what isn't on the web.
 */
import { type MediaSegment, wholeFile } from "../../../../shared/downloads/download_task.ts";
import { webAddress } from "../../../../shared/web_address.ts";
import { childrenOf, localName, type XmlElement } from "../../../../shared/xml/read_xml.ts";
import { UnsupportedMediaSourceException } from "../../unsupported_media_source.ts";
import type { MediaAnalysis, MediaTrack } from "../media_analysis.ts";
import { type DashDocument, integerAttribute, representationBase } from "./dash_document.ts";

/**
 * Limits what a template may expand to. With a timeline the initialization counts towards it; with
 * a fixed duration it comes on top.
 */
const mostSegments = 100_000;
const longestRestSeconds = 0.1;

/** Everything that has to be fetched for a track, in the order of the film. */
export function dashTrackSegments(
  { source, durationSeconds }: Pick<MediaAnalysis, "source" | "durationSeconds">,
  document: DashDocument,
  { id, label, url }: MediaTrack,
): MediaSegment[] {
  // "dash-video-0-2" means set 0, representation 2. An id of another form has no place in the
  // manifest, so the track's own address is taken whole, if it has one.
  const place = /^dash-[^-]+-(\d+)-(\d+)$/.exec(id);
  if (!place) {
    if (url) return [wholeFile(url)];
    throw new UnsupportedMediaSourceException(
      `No se pudo localizar ${label} en el DASH.`,
      `${label} could not be found in the DASH manifest.`,
    );
  }
  // The number is a position in document.sets, so the ids must have been numbered in that same
  // order.
  const set = document.sets[Number(place[1])];
  // A set that stands for itself has just that one entry, so the index in the id is ignored.
  const representation =
    set?.representations.length === 1 && set.representations[0] === set.element
      ? set.element
      : set?.representations[Number(place[2])];
  if (!set || !representation) {
    throw new UnsupportedMediaSourceException(`La pista ${label} ya no existe.`, `The track ${label} is gone.`);
  }
  const base = representationBase(set, representation);
  // The representation's own element wins over the set's as a whole; their attributes are not
  // merged.
  const child = (name: string) => childrenOf(representation, name)[0] ?? childrenOf(set.element, name)[0];
  const list = child("SegmentList");
  const listed = list ? segmentsOfList(list, base) : [];
  // An empty list is passed over, so a template beside it still gets its turn.
  if (listed.length > 0) return listed;
  const template = child("SegmentTemplate");
  if (template) {
    const bandwidth = representation.attributes.bandwidth ?? set.element.attributes.bandwidth ?? "";
    const names = { base, id: representation.attributes.id ?? "", bandwidth };
    return expandSegmentTemplate(template, names, durationSeconds);
  }
  // A base equal to the source would mean fetching the manifest itself as the film.
  if (base !== source) return [wholeFile(base)];
  throw new UnsupportedMediaSourceException(
    "Este DASH usa un índice SegmentBase todavía no compatible.",
    "This DASH manifest uses a SegmentBase index, which isn't supported yet.",
  );
}

function segmentsOfList(list: XmlElement, base: string): MediaSegment[] {
  const beginning = childrenOf(list, "Initialization")[0];
  return [
    ...segmentAt(base, beginning?.attributes.sourceURL, beginning?.attributes.range),
    ...childrenOf(list, "SegmentURL").flatMap(({ attributes }) =>
      segmentAt(base, attributes.media, attributes.mediaRange),
    ),
  ];
}

/** Without an address of its own it is a range of the file that the base names. */
function segmentAt(base: string, address: string | undefined, range: string | undefined): MediaSegment[] {
  const bytes = /^\s*(\d+)-(\d+)\s*$/.exec(range ?? "");
  if (address === undefined && !bytes) return [];
  const url = resolved(address ?? "", base);
  if (!bytes) return [wholeFile(url)];
  const [start, end] = [Number(bytes[1]), Number(bytes[2])];
  // Both ends of the range are included, hence the one added: "10-29" starts at 10 and is 20 long.
  return [{ url, rangeStart: start, rangeLength: end - start + 1 }];
}

interface TemplateNames {
  readonly base: string;
  /** Of the representation. */
  readonly id: string;
  readonly bandwidth: string;
}

function expandSegmentTemplate(
  template: XmlElement,
  names: TemplateNames,
  durationSeconds: number | null,
): MediaSegment[] {
  const { media, initialization } = template.attributes;
  if (!media) {
    throw new UnsupportedMediaSourceException(
      "El SegmentTemplate DASH no declara media.",
      "The DASH SegmentTemplate names no media.",
    );
  }
  const first = integerAttribute(template, "startNumber") ?? 1;
  // The defaults serve the initialization, which is filled with the first number and time 0.
  const fill = (text: string, number = first, time = 0) => wholeFile(fillSegmentTemplate(text, names, number, time));
  const segments = initialization ? [fill(initialization)] : [];
  const timescale = integerAttribute(template, "timescale") ?? 1;
  const timeline = findTimeline(template);
  if (timeline) {
    const offset = integerAttribute(template, "presentationTimeOffset") ?? 0;
    // In timescale units and shifted like the run times: 10 seconds at timescale 1 with offset 100
    // end at 110.
    const end = durationSeconds === null ? null : durationSeconds * timescale + offset;
    let number = first;
    for (const time of timesOf(timeline, timescale, end)) {
      // The times are generated one by one, so leaving here also ends a run with an enormous
      // repeat count.
      if (segments.length >= mostSegments) break;
      segments.push(fill(media, number++, time));
    }
    return segments;
  }
  const duration = integerAttribute(template, "duration") ?? 0;
  // Also keeps a zero duration out of the division below.
  if (duration <= 0 || durationSeconds === null) {
    throw new UnsupportedMediaSourceException(
      "El DASH no permite calcular sus segmentos sin SegmentTimeline ni duración total.",
      "The segments of this DASH manifest can't be told without a SegmentTimeline or a total duration.",
    );
  }
  // At least one, since a film shorter than the tolerated rest would otherwise get none.
  const count = Math.min(mostSegments, Math.max(1, segmentCount(durationSeconds * timescale, duration, timescale)));
  for (let index = 0; index < count; index++) segments.push(fill(media, first + index));
  return segments;
}

/**
 * Searches depth first, at any level below the template, and takes the first one found.
 */
function findTimeline(element: XmlElement): XmlElement | null {
  for (const child of element.children) {
    const found = localName(child.name) === "SegmentTimeline" ? child : findTimeline(child);
    if (found) return found;
  }
  return null;
}

/** When each segment begins. `end`: of the film, null when unknown. */
function* timesOf(timeline: XmlElement, timescale: number, end: number | null): Generator<number> {
  const runs = childrenOf(timeline, "S");
  // Carried from run to run, so a run without "t" begins where the one before it ended.
  let time = 0;
  for (const [place, run] of runs.entries()) {
    const duration = integerAttribute(run, "d") ?? 0;
    // Such a run would never move the time forward. It is skipped before its "t" is read, so that
    // doesn't count either.
    if (duration <= 0) continue;
    time = integerAttribute(run, "t") ?? time;
    let repeats = integerAttribute(run, "r") ?? 0;
    if (repeats < 0) {
      const next = runs[place + 1];
      // Falls back to the film's end both when there is no next run and when the next one has no
      // time.
      const until = (next && integerAttribute(next, "t")) ?? end;
      // With duration 4 and an end at 10 three are needed, so two repeats: 0, 4 and 8. With no
      // known end the run gives one segment.
      repeats = until === null ? 0 : Math.max(segmentCount(until - time, duration, timescale) - 1, 0);
    }
    for (let count = 0; count <= repeats; count++) {
      yield time;
      time += duration;
    }
  }
}

/**
 * How many are needed to fill the length. The sound often lasts a moment longer than the pictures, which have no segment for
 * it then.
 */
function segmentCount(length: number, duration: number, timescale: number): number {
  // At timescale 1000, 10 seconds and a duration of 4990 give 9900 / 4990, rounded up to 2;
  // without the allowance it would be 3.
  return Math.ceil((length - longestRestSeconds * timescale) / duration);
}

/**
 * "$$" comes last, because going first it would eat the dollars between neighbours such as
 * "$Number$$Time$". The id and bandwidth are given through functions, so a dollar sign in them
 * isn't read as a replacement pattern. Number 7 with "%05d" becomes "00007", and the padding stops
 * at 32 digits.
 */
function fillSegmentTemplate(text: string, names: TemplateNames, number: number, time: number): string {
  const address = text
    .replaceAll("$RepresentationID$", () => names.id)
    .replaceAll("$Bandwidth$", () => names.bandwidth)
    .replace(/\$Number(?:%0(\d+)d)?\$/g, (_, width = "0") => `${number}`.padStart(Math.min(Number(width), 32), "0"))
    .replaceAll("$Time$", `${time}`)
    .replaceAll("$$", () => "$");
  return resolved(address, names.base);
}

function resolved(address: string, base: string): string {
  const url = webAddress(address, base)?.href;
  if (url) return url;
  throw new UnsupportedMediaSourceException(
    "El DASH usa una dirección que no es web.",
    "The DASH manifest uses an address that is not on the web.",
  );
}
