/*
 * Tests the two SRP sides, first the client against fixed results and then client and server
 * against each other.
 */
import { expect, test } from "vitest";
import { SrpClient, SrpServer } from "./srp.ts";

/** Of another implementation, for the same secrets. */
const serverKey = [
  "xr/M957vliJyNCmQZwoPo3gbXgG9e+YZzKZoyHTQmvrwa/a634I8s6zipaV4ftqBh2w09jSciA7E4TruyeuWS3f4H11LoAAf",
  "ZYLzvC5G2prmx6Hj3d9ZFQbASgOoO/inWo6OVyFBsoNMo1glMOI/DUdQVOY0iVqXRnMAqeB10lD67UJCw2gWXryZW3QUop5u",
  "sn4sUk/d5NPvlBHiZMVQXV0hbwV9A93LViMsN86XAW1ntWQDam/Ej4BWagwdj6IH6Rs5clAqUYO5f91EX2n2nLn3R9EusM6l",
  "j3GlWqs54X+xtx6pDjBualNeOcpBDVvFKSa6t8fbWflRBpS/ld9MXzWg1w2XBlZKQCbLEfJXOBqu/McDaOCuOVDctkRZFhfI",
  "o88tJqhdlQlIoJdSxHPC+UGeza4S8wZA8tltxoeqhJaXNnLqA65jPHMqUX2CgL+JoIIjatAyIj3OBliNMLeaDS5eGjW0DFkl",
  "H5WeCEeHhPjHZgFBzpKTI0CFns5L8hX1",
].join("");
const proof =
  "4873176c23c3c9ca97785a88cd42a32ec59db6ec338e0e8e81654ba11014e61f7039c610e983999356462819cc80c5b395f27b37ad6309b240b5cb000dca6634";
const sessionKey =
  "096c5967c7a58e8ab2a8b297f2e9f4e337f5fb31bdbeecfd53663230d0c7fdc01aeabc927dc99b001c7638d4faff7b90b1847f6bcdcd4e51438460ec2b3b819f";

// The secret and the salt are fixed here, because the client's default secret is random and would
// change the proof on each run.
test("the proof and the key are those that others compute", () => {
  const client = new SrpClient("3939", Buffer.alloc(32, 5));
  const secrets = client.answer(Buffer.alloc(16, 7), Buffer.from(serverKey, "base64"));
  expect(secrets.proof.toString("hex")).toBe(proof);
  expect(secrets.sessionKey.toString("hex")).toBe(sessionKey);
});

test("only the same code gives both sides the same key, and a key of nothing is refused", () => {
  const server = new SrpServer("3939");
  // One server answers both clients. The code 1234 leads its client to another shared number, so
  // the proofs differ although the salt and the server's key are the same.
  const [right, wrong] = ["3939", "1234"].map((code) => {
    const client = new SrpClient(code);
    const own = client.answer(server.salt, server.publicKey);
    return server.answer(client.publicKey).proof.equals(own.proof);
  });
  expect([right, wrong]).toEqual([true, false]);
  // 384 zero bytes and an empty key both read as the number 0, which `checkedKeys` refuses.
  for (const key of [Buffer.alloc(384), Buffer.alloc(0)]) expect(() => server.answer(key)).toThrow("usable");
});
