/** A request or an answer: both look alike but for their first line. */
export interface RtspMessage {
  readonly firstLine: string;
  /** With names in lower case. */
  readonly headers: Readonly<Record<string, string>>;
  readonly body: Buffer;
}

const longestHead = 16 * 1024;
/** Receivers send a few kilobytes. Reading megabytes of a stranger's would hold up all that runs here. */
const longestBody = 256 * 1024;

export function writeRtspMessage(
  firstLine: string,
  headers: Readonly<Record<string, string | number>>,
  body: Uint8Array = Buffer.alloc(0),
): Buffer {
  const lines = Object.entries({ ...headers, "Content-Length": body.length }).map(
    ([name, value]) => `${name}: ${value}`,
  );
  return Buffer.concat([Buffer.from(`${firstLine}\r\n${lines.join("\r\n")}\r\n\r\n`), body]);
}

/** Gathers what comes over a connection into messages. Throws when it is nonsense. */
export class RtspMessageReader {
  #rest: Buffer = Buffer.alloc(0);

  read(bytes: Uint8Array): RtspMessage[] {
    this.#rest = Buffer.concat([this.#rest, bytes]);
    const messages: RtspMessage[] = [];
    for (let next = this.#take(); next !== null; next = this.#take()) messages.push(next);
    return messages;
  }

  #take(): RtspMessage | null {
    const headEnd = this.#rest.indexOf("\r\n\r\n");
    if (headEnd > longestHead || (headEnd < 0 && this.#rest.length > longestHead))
      throw new Error("A head is too long");
    if (headEnd < 0) return null;
    const [firstLine = "", ...lines] = this.#rest.toString("latin1", 0, headEnd).split("\r\n");
    const headers = Object.fromEntries(
      lines.map((line) => {
        const colon = line.indexOf(":");
        return [line.slice(0, colon).trim().toLowerCase(), line.slice(colon + 1).trim()];
      }),
    );
    const length = Number(headers["content-length"] ?? 0);
    if (!(length >= 0 && length <= longestBody)) throw new Error("A message is too long");
    const end = headEnd + 4 + length;
    if (this.#rest.length < end) return null;
    const body = this.#rest.subarray(headEnd + 4, end);
    this.#rest = this.#rest.subarray(end);
    return { firstLine, headers, body };
  }
}
