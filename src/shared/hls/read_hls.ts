import { hlsAddresses } from "./hls_addresses.ts";
import { type HlsLine, hlsLines, parseHlsAttributes } from "./hls_lines.ts";

/** A master playlist has variants and renditions, a media playlist segments. */
export interface HlsPlaylist {
  readonly variants: readonly HlsVariant[];
  readonly renditions: readonly HlsRendition[];
  readonly segments: readonly HlsSegment[];
  /** Of all segments. */
  readonly durationSeconds: number;
  /** 0: it doesn't say. */
  readonly targetDurationSeconds: number;
  /** Whether anything in it is. */
  readonly isEncrypted: boolean;
  /** False while more may follow. */
  readonly hasEnded: boolean;
  /** Whether the film's clock may begin anew midway. */
  readonly hasBreaks: boolean;
}

/** One quality of the picture. */
export interface HlsVariant {
  /** Of its tag, and of its address. */
  readonly lines: readonly [tag: number, address: number];
  readonly url: string | null;
  /** In pixels. */
  readonly width: number | null;
  readonly height: number | null;
  /** Bits per second. */
  readonly bandwidth: number | null;
  readonly averageBandwidth: number | null;
  readonly codecs: string | null;
  /** The group of its sounds, which otherwise come inside it. */
  readonly audioGroup: string | null;
  readonly subtitleGroup: string | null;
}

/** A sound, a subtitle or another picture. */
export interface HlsRendition {
  readonly line: number;
  /** In capitals. */
  readonly type: string;
  /** Null: it comes inside the variants. */
  readonly url: string | null;
  readonly name: string | null;
  readonly language: string | null;
  readonly group: string | null;
  readonly isDefault: boolean;
  readonly isForced: boolean;
  /** What it is made for, such as the hard of hearing. */
  readonly characteristics: string | null;
  /** Of a sound. */
  readonly channels: number | null;
}

export interface HlsSegment extends HlsPart {
  readonly durationSeconds: number;
  /** What a player has to read before it; null without one. */
  readonly beginning: HlsPart | null;
  /** Such as "AES-128"; null in the clear. */
  readonly encryption: string | null;
}

export interface HlsPart {
  /** Null: it names nothing on the web. */
  readonly url: string | null;
  /** In bytes; null: the whole file. */
  readonly range: { readonly start: number; readonly length: number } | null;
}

/** Addresses are resolved against `address`, the playlist's own. */
export function readHls(text: string, address: string): HlsPlaylist {
  const reader = new HlsReader(address);
  for (const line of hlsLines(text)) reader.read(line);
  return reader.playlist;
}

/** Whether it names other playlists. */
export function isHlsMaster({ variants, renditions }: HlsPlaylist): boolean {
  return variants.length > 0 || renditions.length > 0;
}

class HlsReader {
  readonly #resolve: (uri: string) => string | null;
  readonly #variants: HlsVariant[] = [];
  readonly #renditions: HlsRendition[] = [];
  readonly #segments: HlsSegment[] = [];
  readonly #about = {
    durationSeconds: 0,
    targetDurationSeconds: 0,
    isEncrypted: false,
    hasEnded: false,
    hasBreaks: false,
  };
  /** What the next address belongs to. */
  #variant: HlsLine | null = null;
  #durationSeconds = 0;
  #range: ByteRange | null = null;
  /** What holds until it changes. */
  #beginning: HlsPart | null = null;
  #encryption: string | null = null;

  constructor(address: string) {
    this.#resolve = hlsAddresses(address);
  }

  get playlist(): HlsPlaylist {
    return { variants: this.#variants, renditions: this.#renditions, segments: this.#segments, ...this.#about };
  }

  read(line: HlsLine): void {
    const { tag, value } = line;
    switch (tag) {
      case null:
        if (this.#variant) this.#addVariant(this.#variant, line);
        else this.#addSegment(line.text);
        break;
      case "#EXTINF":
        this.#durationSeconds = secondsOf(value);
        this.#about.durationSeconds += this.#durationSeconds;
        break;
      case "#EXT-X-BYTERANGE":
        this.#range = readByteRange(value);
        break;
      case "#EXT-X-MAP":
        this.#beginning = this.#beginningOf(parseHlsAttributes(value));
        break;
      case "#EXT-X-KEY":
        this.#encryption = encryptionOf(parseHlsAttributes(value));
        this.#about.isEncrypted ||= this.#encryption !== null;
        break;
      case "#EXT-X-TARGETDURATION":
        this.#about.targetDurationSeconds = secondsOf(value);
        break;
      case "#EXT-X-ENDLIST":
        this.#about.hasEnded = true;
        break;
      case "#EXT-X-PLAYLIST-TYPE":
        this.#about.hasEnded ||= value.trim().toUpperCase() === "VOD";
        break;
      case "#EXT-X-DISCONTINUITY":
        this.#about.hasBreaks = true;
        break;
      case "#EXT-X-STREAM-INF":
        this.#variant = line;
        break;
      case "#EXT-X-MEDIA":
        this.#renditions.push(this.#renditionOf(line));
    }
  }

  #addVariant(tag: HlsLine, address: HlsLine): void {
    const attributes = parseHlsAttributes(tag.value);
    const sizes = (attributes.get("RESOLUTION") ?? "").split("x").map(integer);
    this.#variants.push({
      lines: [tag.number, address.number],
      url: this.#resolve(address.text),
      width: sizes[0] ?? null,
      height: sizes.length === 2 ? sizes[1]! : null,
      bandwidth: integer(attributes.get("BANDWIDTH")),
      averageBandwidth: integer(attributes.get("AVERAGE-BANDWIDTH")),
      codecs: attributes.get("CODECS") ?? null,
      audioGroup: attributes.get("AUDIO") ?? null,
      subtitleGroup: attributes.get("SUBTITLES") ?? null,
    });
    this.#variant = null;
  }

  #renditionOf({ number, value }: HlsLine): HlsRendition {
    const attributes = parseHlsAttributes(value);
    const uri = attributes.get("URI");
    return {
      line: number,
      type: (attributes.get("TYPE") ?? "").toUpperCase(),
      url: uri ? this.#resolve(uri) : null,
      name: attributes.get("NAME") ?? null,
      language: attributes.get("LANGUAGE") ?? null,
      group: attributes.get("GROUP-ID") ?? null,
      isDefault: attributes.get("DEFAULT")?.toUpperCase() === "YES",
      isForced: attributes.get("FORCED")?.toUpperCase() === "YES",
      characteristics: attributes.get("CHARACTERISTICS") ?? null,
      // What follows a slash tells how they are coded
      channels: integer(attributes.get("CHANNELS")?.split("/")[0]),
    };
  }

  #addSegment(uri: string): void {
    const url = this.#resolve(uri);
    this.#segments.push({
      url,
      range: this.#range && { start: this.#range.start ?? this.#endOfLast(url), length: this.#range.length },
      durationSeconds: this.#durationSeconds,
      beginning: this.#beginning,
      encryption: this.#encryption,
    });
    this.#range = null;
    this.#durationSeconds = 0;
  }

  /** A range without a start goes on where the last one of that file ended. */
  #endOfLast(url: string | null): number {
    const last = this.#segments.at(-1);
    return last?.url === url && last.range ? last.range.start + last.range.length : 0;
  }

  #beginningOf(attributes: ReadonlyMap<string, string>): HlsPart | null {
    const uri = attributes.get("URI");
    if (!uri) return null;
    const range = readByteRange(attributes.get("BYTERANGE") ?? "");
    return { url: this.#resolve(uri), range: range && { start: range.start ?? 0, length: range.length } };
  }
}

interface ByteRange {
  readonly length: number;
  readonly start: number | null;
}

function readByteRange(text: string): ByteRange | null {
  const found = /^\s*(\d+)(?:@(\d+))?/.exec(text);
  return found && { length: Number(found[1]), start: found[2] === undefined ? null : Number(found[2]) };
}

function encryptionOf(attributes: ReadonlyMap<string, string>): string | null {
  const method = (attributes.get("METHOD") ?? "NONE").toUpperCase();
  return method === "NONE" ? null : method;
}

/** 0 when it can't be read. */
function secondsOf(value: string): number {
  const seconds = Number.parseFloat(value);
  return Number.isFinite(seconds) && seconds > 0 ? seconds : 0;
}

function integer(text = ""): number | null {
  const value = /^\s*\d+\s*$/.test(text) ? Number(text) : Number.NaN;
  return Number.isSafeInteger(value) ? value : null;
}
