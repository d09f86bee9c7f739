import { errorText } from "../../../../src/shared/log.ts";
import { fetchBytes } from "../../../web/fetch_bytes.ts";
import type { KeptScripts } from "./kept_scripts.ts";
import { type EngineScript, readOffer, readScript } from "./signed_script.ts";

/** There are scripts, and none for this version of the application. */
export class ContractError extends Error {}

export interface BootOptions {
  /** Of the signed document; empty when none is configured. */
  readonly url: string;
  readonly publicKey: string;
  readonly channel: string;
  readonly versionCode: number;
  /** Downloads the script again, also when it is kept. */
  readonly force: boolean;
  readonly log: (line: string) => void;
}

const documentLimit = { ms: 5000, maxBytes: 256 * 1024 };
const scriptLimit = { ms: 40_000, maxBytes: 16 * 1024 * 1024 };

/**
 * The script that is offered now, or else the newest kept one. A rejected script is the last resort: one that starts
 * only sometimes is better than none.
 */
export async function bootScript(kept: KeptScripts, options: BootOptions): Promise<EngineScript> {
  const scripts = await kept.read();
  const rejected = await kept.rejected();
  const isRejected = ({ offer }: Pick<EngineScript, "offer">) => rejected.has(String(offer.id));
  const fits = ({ offer }: Pick<EngineScript, "offer">) =>
    offer.contract.min <= options.versionCode && options.versionCode <= offer.contract.max;
  try {
    if (!options.url) throw new Error("No address of an engine script is configured");
    const document = new TextDecoder().decode(await download(options.url, documentLimit));
    const offer = readOffer(document, options.publicKey, options.channel);
    if (!fits({ offer })) throw new ContractError(`${offer.name} is not for version ${options.versionCode}`);
    if (isRejected({ offer })) throw new Error(`${offer.name} was rejected`);
    const same = scripts.find((script) => script.offer.id === offer.id && script.offer.sha256 === offer.sha256);
    if (same && !options.force) {
      await kept.renew(offer.id);
      return same;
    }
    const script = readScript(offer, await download(new URL(offer.url, options.url).href, scriptLimit));
    await kept.keep(document, script).catch((error) => {
      options.log(`The engine script can't be kept: ${errorText(error)}`);
    });
    return script;
  } catch (error) {
    const usable = scripts.filter(fits);
    const other = usable.find((script) => !isRejected(script)) ?? usable[0];
    if (!other) throw error;
    options.log(`The kept engine script ${other.offer.name} is used: ${errorText(error)}`);
    return other;
  }
}

async function download(url: string, { ms, maxBytes }: typeof documentLimit): Promise<Uint8Array> {
  const { status, bytes } = await fetchBytes(url, { signal: AbortSignal.timeout(ms), maxBytes });
  if (status !== 200) throw new Error(`${new URL(url).host} answered ${status}`);
  return bytes;
}
