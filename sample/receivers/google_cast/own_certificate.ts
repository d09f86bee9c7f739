/*
 * Makes a new key pair and writes an X.509 certificate for it by hand, as nested DER parts. The
 * small helpers below build the parts from the inside out, since a part's length is written before
 * its content.
 */
import { generateKeyPairSync, randomBytes, sign } from "node:crypto";

/** A certificate that its owner signed, as receivers have them. */
export function makeOwnCertificate(name: string): { key: string; cert: string } {
  const { privateKey, publicKey } = generateKeyPairSync("ec", { namedCurve: "P-256" });
  const signatureKind = sequence(objectId(0x2a, 0x86, 0x48, 0xce, 0x3d, 0x04, 0x03, 0x02));
  // Used twice below, as issuer and as subject, which is what makes the certificate self-signed.
  const subject = sequence(part(0x31, sequence(objectId(0x55, 0x04, 0x03), part(0x0c, Buffer.from(name)))));
  const day = 86_400_000;
  const content = sequence(
    part(0xa0, integer(Buffer.from([2]))),
    integer(Buffer.concat([Buffer.from([1]), randomBytes(8)])),
    signatureKind,
    subject,
    sequence(time(Date.now() - day), time(Date.now() + 30 * day)),
    subject,
    publicKey.export({ type: "spki", format: "der" }),
  );
  // A bit string begins with the number of unused bits, here none.
  const signature = Buffer.concat([Buffer.from([0]), sign("sha256", content, privateKey)]);
  const certificate = sequence(content, signatureKind, part(0x03, signature));
  const lines = certificate
    .toString("base64")
    .match(/.{1,64}/g)!
    .join("\n");
  return {
    key: privateKey.export({ type: "pkcs8", format: "pem" }) as string,
    cert: `-----BEGIN CERTIFICATE-----\n${lines}\n-----END CERTIFICATE-----\n`,
  };
}

/** Kind, length and content, as all of a certificate is written. */
function part(kind: number, content: Buffer): Buffer {
  const { length } = content;
  // Up to 127 the length is one byte; 200 becomes 0x81, 200 and 300 becomes 0x82, 1, 44. Content
  // must stay below 65536 bytes.
  const size = length < 128 ? [length] : length < 256 ? [0x81, length] : [0x82, length >> 8, length & 255];
  return Buffer.concat([Buffer.from([kind, ...size]), content]);
}

const sequence = (...parts: Buffer[]) => part(0x30, Buffer.concat(parts));
const integer = (bytes: Buffer) => part(0x02, bytes);
const objectId = (...bytes: number[]) => part(0x06, Buffer.from(bytes));
/**
 * Two digits for the year and no fractions: 0 gives "700101000000Z".
 */
const time = (at: number) =>
  part(
    0x17,
    Buffer.from(
      new Date(at)
        .toISOString()
        .replace(/[-:T]|\.\d+/g, "")
        .slice(2),
    ),
  );
