/** Kinds of entries in messages of the pairing. */
export const pairingEntry = { method: 0, salt: 2, publicKey: 3, proof: 4, state: 6, error: 7, flags: 0x13 } as const;

const longest = 255;

/** Kind, length, content; long contents go on in further entries of the same kind. */
export function writeTlv8(entries: readonly (readonly [kind: number, content: Uint8Array])[]): Buffer {
  return Buffer.concat(
    entries.flatMap(([kind, content]) => {
      const parts: Uint8Array[] = [];
      for (let at = 0; at === 0 || at < content.length; at += longest) {
        const part = content.subarray(at, at + longest);
        parts.push(Uint8Array.of(kind, part.length), part);
      }
      return parts;
    }),
  );
}

/** Throws when it breaks off. */
export function readTlv8(bytes: Uint8Array): Map<number, Buffer> {
  const entries = new Map<number, Buffer>();
  let goesOn: number | null = null;
  for (let at = 0; at < bytes.length; ) {
    const [kind, length] = [bytes[at]!, bytes[at + 1]!];
    const content = bytes.subarray(at + 2, at + 2 + length);
    if (content.length !== length) throw new Error("An entry breaks off");
    const before = kind === goesOn ? entries.get(kind)! : Buffer.alloc(0);
    entries.set(kind, Buffer.concat([before, content]));
    goesOn = length === longest ? kind : null;
    at += 2 + length;
  }
  return entries;
}
