/*
 * Reads a DASH manifest into lists of video, audio and subtitle tracks. The XML tree is walked for
 * adaptation sets, with the base address carried down, and each set is sorted by its MIME type.
 * Bad numbers and broken XML surface as exceptions, which `parseDashManifest` catches in one
 * place.
 */
import { dashBaseUrl } from "../../shared/dash_base_url.ts";
import { errorText, log } from "../../shared/log.ts";
import { webAddress } from "../../shared/web_address.ts";
import { childrenOf, readXml, type XmlElement } from "../../shared/xml/read_xml.ts";
import { videoMimeType } from "./codecs.ts";
import {
  type ManifestAudioTrack,
  type ManifestData,
  type ManifestSubtitle,
  type ManifestVideoTrack,
  mostTracks,
} from "./tracks.ts";

/** A fault ends the reading; what was found before it is kept. */
export function parseDashManifest(text: string, address: string): ManifestData {
  // Declared outside the `try` so that tracks already added survive a fault further on.
  const videoTracks: ManifestVideoTrack[] = [];
  const audioTracks: ManifestAudioTrack[] = [];
  const subtitles: ManifestSubtitle[] = [];
  try {
    for (const { set, base } of adaptationSets(readXml(text), address)) {
      const { lang = null, label = lang } = set.attributes;
      // "video/mp4" becomes "video". A set without a type, or with another one, is passed over.
      switch (mimeTypeOf(set)?.split("/")[0]) {
        case "video":
          // Each representation becomes a quality of its own, whereas an audio set counts as one
          // track.
          for (const representation of childrenOf(set, "Representation"))
            add(videoTracks, videoTrackOf(representation));
          break;
        case "audio":
          // The index is the number of audio tracks kept so far, so it counts audio sets and not
          // all sets.
          add(audioTracks, { index: audioTracks.length, label, language: lang });
          break;
        case "text": {
          const subtitle = subtitleOf(set, label, base);
          if (subtitle) add(subtitles, subtitle);
        }
      }
    }
  } catch (error) {
    log(`Exception on dash parse: ${errorText(error)}`);
  }
  return { videoTracks, subtitles, audioTracks };
}

function add<T>(tracks: T[], track: T): void {
  // Tracks beyond the limit are dropped silently, and reading goes on.
  if (tracks.length < mostTracks) tracks.push(track);
}

/** In the order of the text, each with the address that those inside it start from. */
function* adaptationSets(element: XmlElement, outer: string): Generator<{ set: XmlElement; base: string }> {
  // Resolved at each level, so a nested base address builds on its parent's.
  const base = dashBaseUrl(element, outer);
  if (element.name === "AdaptationSet") yield { set: element, base };
  else for (const child of element.children) yield* adaptationSets(child, base);
}

/** It may stand at the set or at each of its representations. */
function mimeTypeOf(set: XmlElement): string | undefined {
  // The set's own type wins; otherwise the first representation speaks for all of them.
  return set.attributes.mimeType ?? childrenOf(set, "Representation")[0]?.attributes.mimeType;
}

function videoTrackOf({ attributes }: XmlElement): ManifestVideoTrack {
  // The "/" default sends a missing frame rate the way of a fraction: both "30000/1001" and none
  // give 0, while "25" gives 25.
  const { id = "", width, height, bandwidth, frameRate = "/", codecs = null } = attributes;
  return {
    id,
    width: integer(width),
    height: integer(height),
    bitrate: integer(bandwidth),
    frameRate: frameRate.includes("/") ? 0 : integer(frameRate),
    codecs,
    mimeType: videoMimeType(codecs),
  };
}

/** Only one that is a file of its own. */
function subtitleOf(set: XmlElement, label: string | null, base: string): ManifestSubtitle | null {
  // Takes the first `BaseURL` found across the representations; without a usable address the set
  // yields no subtitle.
  const file = childrenOf(set, "Representation").flatMap((representation) => childrenOf(representation, "BaseURL"))[0];
  const address = file && webAddress(file.text.trim(), base)?.href;
  if (!address) return null;
  return {
    name: label ?? "",
    addresses: [address],
    isSegmented: false,
    targetDurationMs: 0,
    segments: [],
    isDefault: false,
  };
}

/**
 * A missing attribute counts as 0. Text such as "12.5" throws, which ends the whole reading and
 * not just this track.
 */
function integer(text = "0"): number {
  if (!/^\s*[-+]?\d+\s*$/.test(text)) throw new TypeError(`"${text}" is no whole number`);
  return Number(text);
}
