/*
 * Lets two sides agree on a session key when both know a code, without sending the code itself
 * (SRP-6a with SHA-512). Each side makes its `publicKey` when it is constructed; the client needs
 * the server's salt and key before its `answer`, the server just the client's key. Both end in
 * `secretsOf`, so equal shared numbers give equal proofs and keys. `answer` doesn't compare
 * proofs: the caller has to do that with `sameProof` before relying on the session key.
 */
import { createHash, getDiffieHellman, randomBytes, timingSafeEqual } from "node:crypto";

/** Of the group with 3072 bits. */
const prime = BigInt(`0x${getDiffieHellman("modp15").getPrime("hex")}`);
/**
 * 3072 bits / 8.
 */
const groupBytes = 384;
const generator = 5n;
const user = "Pair-Setup";

interface SrpSecrets {
  /** What shows the other side that this one knows the code. */
  readonly proof: Buffer;
  /** What the other side has to show. */
  readonly expectedProof: Buffer;
  readonly sessionKey: Buffer;
}

/** The side that knows the code and asks to be let in. */
export class SrpClient {
  readonly #secret: bigint;
  readonly publicKey: Buffer;
  readonly #code: string;

  constructor(code: string, secret: Uint8Array = randomBytes(32)) {
    this.#code = code;
    this.#secret = toNumber(secret);
    this.publicKey = padded(power(generator, this.#secret));
  }

  /** Throws when the other side's key would make the result known to everybody. */
  answer(salt: Uint8Array, serverKey: Uint8Array): SrpSecrets {
    const [server, scramble] = checkedKeys(serverKey, this.publicKey, serverKey);
    const x = codeNumber(salt, this.#code);
    // Takes the code's share out of the server's key and leaves the generator to the power of the
    // server's secret. The difference is usually negative, hence `modulo`.
    const base = modulo(server - multiplier() * power(generator, x));
    return secretsOf(salt, this.publicKey, serverKey, power(base, this.#secret + scramble * x));
  }
}

/** The side that lets in. */
export class SrpServer {
  readonly salt = randomBytes(16);
  readonly #secret = toNumber(randomBytes(32));
  readonly #verifier: bigint;
  readonly publicKey: Buffer;

  constructor(code: string) {
    this.#verifier = power(generator, codeNumber(this.salt, code));
    this.publicKey = padded(modulo(multiplier() * this.#verifier + power(generator, this.#secret)));
  }

  /** `proof` is the client's here. */
  answer(clientKey: Uint8Array): SrpSecrets {
    const [client, scramble] = checkedKeys(clientKey, clientKey, this.publicKey);
    // Reaches the client's number by another way: both are the generator to the power of b * (a +
    // scramble * x), with a and b the secrets of client and server.
    const shared = power(client * power(this.#verifier, scramble), this.#secret);
    return secretsOf(this.salt, clientKey, this.publicKey, shared);
  }
}

export function sameProof(one: Uint8Array, other: Uint8Array): boolean {
  // `timingSafeEqual` throws when the lengths differ, so they are compared first. An empty proof
  // is thus just false.
  return one.length === other.length && timingSafeEqual(one, other);
}

function checkedKeys(key: Uint8Array, clientKey: Uint8Array, serverKey: Uint8Array): [key: bigint, scramble: bigint] {
  const number = toNumber(key);
  const scramble = toNumber(hash(padded(toNumber(clientKey)), padded(toNumber(serverKey))));
  // A client key that is 0 modulo the prime would make the shared number 0 whatever the code is.
  if (key.length > groupBytes || modulo(number) === 0n || scramble === 0n) throw new Error("Not a usable key");
  return [number, scramble];
}

function secretsOf(salt: Uint8Array, clientKey: Uint8Array, serverKey: Uint8Array, shared: bigint): SrpSecrets {
  const sessionKey = hash(padded(shared));
  const ofPrime = hash(padded(prime));
  // One byte here, but padded to the full group length in `multiplier`. Changing either breaks
  // agreement with other implementations.
  const ofGenerator = hash(Buffer.from([Number(generator)]));
  const group = ofPrime.map((byte, index) => byte ^ ofGenerator[index]!);
  const proof = hash(group, hash(Buffer.from(user)), salt, clientKey, serverKey, sessionKey);
  return { proof, expectedProof: hash(clientKey, proof, sessionKey), sessionKey };
}

function codeNumber(salt: Uint8Array, code: string): bigint {
  return toNumber(hash(salt, hash(Buffer.from(`${user}:${code}`))));
}

function multiplier(): bigint {
  return toNumber(hash(padded(prime), padded(generator)));
}

/**
 * Squares and multiplies by the bits of the exponent. For 5 to the power of 5, binary 101, it
 * takes 5 and then 625, which makes 3125.
 */
function power(base: bigint, exponent: bigint): bigint {
  let result = 1n;
  let square = modulo(base);
  for (let rest = exponent; rest > 0n; rest >>= 1n) {
    if (rest & 1n) result = (result * square) % prime;
    square = (square * square) % prime;
  }
  return result;
}

function modulo(number: bigint): bigint {
  // The remainder of a negative number is negative: with a prime of 7, -3 gives -3, then 4.
  return ((number % prime) + prime) % prime;
}

function hash(...parts: Uint8Array[]): Buffer {
  const sum = createHash("sha512");
  for (const part of parts) sum.update(part);
  return sum.digest();
}

function toNumber(bytes: Uint8Array): bigint {
  // Empty input counts as 0, as `BigInt("0x")` would throw.
  return BigInt(`0x${Buffer.from(bytes).toString("hex") || "0"}`);
}

function padded(number: bigint): Buffer {
  // Leading zeros count in the hashes, so the length is fixed: 5 becomes 383 zero bytes and then
  // 05.
  return Buffer.from(number.toString(16).padStart(groupBytes * 2, "0"), "hex");
}
