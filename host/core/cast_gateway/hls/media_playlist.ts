import { playlistLines } from "../../../../src/shared/hls_lines.ts";
import { withRenamedUri } from "./playlist_lines.ts";

export interface ReceiverPlaylist {
  readonly text: string;
  /** What the playlist names, by the name that the receiver asks for. */
  readonly parts: ReadonlyMap<string, string>;
  /** Nothing will be added. */
  readonly isWhole: boolean;
}

/** Of low latency: its parts would have to be asked for in ways of their own. */
const forLowLatency = /^#EXT-X-(PART|PART-INF|PRELOAD-HINT|RENDITION-REPORT|SERVER-CONTROL|SKIP)\b/;

/**
 * Names parts by their place in the film, so that the receiver finds them also when the source has got other addresses.
 * `folder` stands before each name.
 */
export function mediaForReceiver(text: string, base: string, folder: string): ReceiverPlaylist {
  const parts = new Map<string, string>();
  const names = new Map<string, string>();
  let sequence = Number(/^#EXT-X-MEDIA-SEQUENCE:\s*(\d+)/m.exec(text)?.[1] ?? 0);
  const rename = (kind: string) => (address: string) => {
    // Pieces of one file follow each other under one name
    const name = names.get(address) ?? `${kind}${sequence}${extensionOf(address)}`;
    names.set(address, name);
    parts.set(name, address);
    return `${folder}${name}`;
  };
  const written: string[] = [];
  for (const line of playlistLines(text)) {
    if (forLowLatency.test(line)) continue;
    if (line.startsWith("#EXT-X-MAP:")) written.push(withRenamedUri(line, base, rename("i")));
    else if (line.startsWith("#EXT-X-KEY:")) written.push(withRenamedUri(line, base, rename("k")));
    else if (line.startsWith("#")) written.push(line);
    else {
      written.push(rename("s")(new URL(line, base).href));
      sequence++;
    }
  }
  return { text: `${written.join("\n")}\n`, parts, isWhole: text.includes("#EXT-X-ENDLIST") };
}

/** Some receivers go by it. Of names that only hide what they are, it says nothing. */
const extensions = /\.(ts|m4s|mp4|m4a|m4v|cmfv|cmfa|aac|ac3|ec3|mp3|vtt|webvtt)$/i;

function extensionOf(address: string): string {
  return extensions.exec(new URL(address).pathname)?.[0].toLowerCase() ?? "";
}
