import { createHash } from "node:crypto";
import { verifySignedDocument } from "../../../web/signed_document.ts";

/** What a verified document says of one engine script. */
export interface ScriptOffer {
  readonly channel: string;
  readonly id: bigint;
  readonly name: string;
  /** The versions of the application that it works with, both included. */
  readonly contract: { readonly min: number; readonly max: number };
  readonly url: string;
  /** Of the script's bytes, in lower-case hexadecimal digits. */
  readonly sha256: string;
}

export interface EngineScript {
  readonly offer: ScriptOffer;
  readonly code: string;
}

const largestId = 2n ** 64n - 1n;

/** Throws unless the signature holds and the document offers a script of this channel. */
export function readOffer(document: string, publicKey: string, channel: string): ScriptOffer {
  const payload = JSON.parse(verifySignedDocument(document, publicKey)) ?? {};
  const { scriptId, name, contract, url, sha256 } = payload;
  const readable =
    typeof scriptId === "string" &&
    /^\d{1,20}$/.test(scriptId) &&
    BigInt(scriptId) <= largestId &&
    typeof name === "string" &&
    Number.isFinite(contract?.min) &&
    Number.isFinite(contract?.max) &&
    typeof url === "string" &&
    typeof sha256 === "string";
  if (!readable) throw new Error("The signed document offers no engine script");
  if (payload.channel !== channel) throw new Error("The signed document is for another channel");
  const { min, max } = contract;
  return { channel, id: BigInt(scriptId), name, contract: { min, max }, url, sha256: sha256.toLowerCase() };
}

/** Throws unless these are the bytes that were signed for. */
export function readScript(offer: ScriptOffer, bytes: Uint8Array): EngineScript {
  const digest = createHash("sha256").update(bytes).digest("hex");
  if (digest !== offer.sha256) throw new Error("The engine script is not the one that was signed");
  return { offer, code: new TextDecoder("utf-8", { fatal: true, ignoreBOM: true }).decode(bytes) };
}
