import { hlsAddresses } from "../../../../src/shared/hls/hls_addresses.ts";
import { hlsLines } from "../../../../src/shared/hls/hls_lines.ts";
import { withRenamedUri } from "./playlist_lines.ts";

export interface ReceiverPlaylist {
  readonly text: string;
  /** What the playlist names, by the name that the receiver asks for. */
  readonly parts: ReadonlyMap<string, string>;
  /** Nothing will be added. */
  readonly isWhole: boolean;
}

/** Of low latency: its parts would have to be asked for in ways of their own. */
const forLowLatency = /^#EXT-X-(PART|PART-INF|PRELOAD-HINT|RENDITION-REPORT|SERVER-CONTROL|SKIP)$/;

/**
 * Names parts by their place in the film, so that the receiver finds them also when the source has got other addresses.
 * `folder` stands before each name.
 */
export function mediaForReceiver(text: string, base: string, folder: string): ReceiverPlaylist {
  const parts = new Map<string, string>();
  /** Of what may be named again anywhere: keys and beginnings. */
  const names = new Map<string, string>();
  const resolve = hlsAddresses(base);
  let sequence = 0;
  let isWhole = false;
  const nameOf = (kind: string, address: string) => {
    const name = `${kind}${sequence}${extensionOf(address)}`;
    parts.set(name, address);
    return name;
  };
  const rename = (kind: string) => (address: string) => {
    const name = names.get(address) ?? nameOf(kind, address);
    names.set(address, name);
    return folder + name;
  };
  let segment = { address: "", name: "" };
  const written: string[] = [];
  for (const { tag, value, text: line } of hlsLines(text)) {
    if (tag === null) {
      // Without an address it is missing, like any other part that isn't there
      const address = resolve(line) ?? "";
      // Pieces of one file follow each other under one name
      if (address !== segment.address) segment = { address, name: address && nameOf("s", address) };
      written.push(folder + (segment.name || `s${sequence}`));
      sequence++;
    } else if (tag === "#EXT-X-MAP") written.push(withRenamedUri(line, resolve, rename("i")));
    else if (tag === "#EXT-X-KEY") written.push(withRenamedUri(line, resolve, rename("k")));
    else if (!forLowLatency.test(tag)) {
      if (tag === "#EXT-X-MEDIA-SEQUENCE") sequence = Number.parseInt(value, 10) || 0;
      if (tag === "#EXT-X-ENDLIST") isWhole = true;
      written.push(line);
    }
  }
  return { text: `${written.join("\n")}\n`, parts, isWhole };
}

/** Some receivers go by it. Of names that only hide what they are, it says nothing. */
const extensions = /\.(ts|m4s|mp4|m4a|m4v|cmfv|cmfa|aac|ac3|ec3|mp3|vtt|webvtt)$/i;

function extensionOf(address: string): string {
  return extensions.exec(address.split(/[?#]/, 1)[0]!)?.[0].toLowerCase() ?? "";
}
