import type { ControlConnection } from "./control_connection.ts";
import { SrpClient, sameProof } from "./srp.ts";
import { pairingEntry, readTlv8, writeTlv8 } from "./tlv8.ts";

type PairingStep = "first answer" | "proof";

/** The receiver doesn't let everybody in. */
export class PairingRefusedError extends Error {
  readonly step: PairingStep;
  readonly status: number;

  constructor(step: PairingStep, status: number, reason: string) {
    super(reason);
    this.step = step;
    this.status = status;
  }

  /** Receivers that want a code from their screen say so. */
  get wantsCode(): boolean {
    return this.status === 470 || this.status === 401 || this.status === 403;
  }
}

/** The code of receivers that need none: pairing then only seals the connection. */
export const codeForEverybody = "3939";
const transientFlag = 0x10;
const headers = { "X-Apple-HKP": "4", "Content-Type": "application/octet-stream" };

/** Answers the key that both now know. Nothing is stored on either side. `onAnswer`: the receiver takes part. */
export async function pairTransiently(connection: ControlConnection, onAnswer: () => void = () => {}): Promise<Buffer> {
  const ask = async (step: PairingStep, entries: Parameters<typeof writeTlv8>[0]) => {
    const { status, body } = await connection.request("POST", "/pair-setup", { headers, body: writeTlv8(entries) });
    const answer = readAnswer(body);
    const fault = answer.get(pairingEntry.error)?.[0];
    if (status !== 200 || fault !== undefined) {
      throw new PairingRefusedError(
        step,
        status,
        `The receiver refused the pairing: ${status}, ${fault ?? "no reason"}`,
      );
    }
    return { status, answer };
  };
  const begun = await ask("first answer", [
    [pairingEntry.state, Uint8Array.of(1)],
    [pairingEntry.method, Uint8Array.of(0)],
    [pairingEntry.flags, Uint8Array.of(transientFlag)],
  ]);
  const salt = begun.answer.get(pairingEntry.salt);
  const receiverKey = begun.answer.get(pairingEntry.publicKey);
  // Some answer "200" to anything.
  if (!salt || !receiverKey) {
    throw new PairingRefusedError("first answer", begun.status, "The receiver's answer holds no key.");
  }
  onAnswer();
  const client = new SrpClient(codeForEverybody);
  const { proof, expectedProof, sessionKey } = client.answer(salt, receiverKey);
  const { status, answer } = await ask("proof", [
    [pairingEntry.state, Uint8Array.of(3)],
    [pairingEntry.publicKey, client.publicKey],
    [pairingEntry.proof, proof],
  ]);
  if (!sameProof(answer.get(pairingEntry.proof) ?? Buffer.alloc(0), expectedProof)) {
    throw new PairingRefusedError("proof", status, "The receiver could not prove that it knows the code.");
  }
  return sessionKey;
}

/** Receivers of the older kind answer something else. */
function readAnswer(body: Buffer): Map<number, Buffer> {
  try {
    return readTlv8(body);
  } catch {
    return new Map();
  }
}
