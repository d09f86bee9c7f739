import { createCipheriv, createDecipheriv, hkdfSync } from "node:crypto";

const longestPart = 1024;
const tagBytes = 16;
const algorithm = "chacha20-poly1305";

/** Which connection of a session keys are for. */
type SealedPurpose = "Control" | "Events";

/** The keys of both directions, named as the receiver sees them. */
export function channelKeys(sessionKey: Uint8Array, purpose: SealedPurpose): { write: Buffer; read: Buffer } {
  const key = (direction: string) =>
    Buffer.from(hkdfSync("sha512", sessionKey, `${purpose}-Salt`, `${purpose}-${direction}-Encryption-Key`, 32));
  return { write: key("Write"), read: key("Read") };
}

/** Seals what is sent and opens what comes. Each part is numbered, so that none can be left out or sent again. */
export class SealedChannel {
  readonly #sendKey: Buffer;
  readonly #receiveKey: Buffer;
  #sent = 0n;
  #received = 0n;
  #rest: Buffer = Buffer.alloc(0);

  constructor(sendKey: Buffer, receiveKey: Buffer) {
    this.#sendKey = sendKey;
    this.#receiveKey = receiveKey;
  }

  seal(content: Uint8Array): Buffer {
    const parts: Uint8Array[] = [];
    for (let at = 0; at < content.length; at += longestPart) {
      const part = content.subarray(at, at + longestPart);
      const length = Buffer.alloc(2);
      length.writeUInt16LE(part.length);
      const cipher = createCipheriv(algorithm, this.#sendKey, nonce(this.#sent++), { authTagLength: tagBytes });
      cipher.setAAD(length, { plaintextLength: part.length });
      parts.push(length, cipher.update(part), cipher.final(), cipher.getAuthTag());
    }
    return Buffer.concat(parts);
  }

  /** Throws when somebody has changed what came. */
  open(bytes: Uint8Array): Buffer {
    const all = Buffer.concat([this.#rest, bytes]);
    const opened: Buffer[] = [];
    let at = 0;
    while (at + 2 <= all.length) {
      const length = all.readUInt16LE(at);
      const end = at + 2 + length + tagBytes;
      if (end > all.length) break;
      const decipher = createDecipheriv(algorithm, this.#receiveKey, nonce(this.#received++), {
        authTagLength: tagBytes,
      });
      decipher.setAAD(all.subarray(at, at + 2), { plaintextLength: length });
      decipher.setAuthTag(all.subarray(end - tagBytes, end));
      opened.push(decipher.update(all.subarray(at + 2, end - tagBytes)), decipher.final());
      at = end;
    }
    this.#rest = all.subarray(at);
    return Buffer.concat(opened);
  }
}

function nonce(number: bigint): Buffer {
  const bytes = Buffer.alloc(12);
  bytes.writeBigUInt64LE(number, 4);
  return bytes;
}
