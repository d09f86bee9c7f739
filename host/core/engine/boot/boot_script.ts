import { errorText } from "../../../../src/shared/log.ts";
import { fetchBytes } from "../../../web/fetch_bytes.ts";
import { shownAddress } from "../shown_address.ts";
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
 * The script that is offered now, or else the newest kept one. Rejected scripts are the last resort, the one rejected
 * longest ago first: one that starts only sometimes is better than none.
 */
export async function bootScript(kept: KeptScripts, options: BootOptions): Promise<EngineScript> {
  const scripts = await kept.read();
  const rejected = await kept.rejected();
  const fits = ({ offer }: Pick<EngineScript, "offer">) =>
    offer.contract.min <= options.versionCode && options.versionCode <= offer.contract.max;
  let asked = options.url;
  try {
    if (!asked) throw new Error("engineUrl is no address with http:// or https://");
    const document = new TextDecoder().decode(await download(asked, documentLimit));
    const offer = readOffer(document, options.publicKey, options.channel);
    if (!fits({ offer })) throw new ContractError(`${offer.name} is not for version ${options.versionCode}`);
    if (rejected.has(String(offer.id))) throw new Error(`${offer.name} was rejected`);
    const same = scripts.find((script) => script.offer.id === offer.id && script.offer.sha256 === offer.sha256);
    if (same && !options.force) {
      await kept.renew(offer.id);
      return same;
    }
    asked = new URL(offer.url, options.url).href;
    const script = readScript(offer, await download(asked, scriptLimit));
    await kept.keep(document, script).catch((error) => {
      options.log(`The engine script can't be kept: ${errorText(error)}`);
    });
    return script;
  } catch (error) {
    const order = [...rejected];
    const placeOf = ({ offer }: EngineScript) => order.indexOf(String(offer.id));
    const [other] = scripts.filter(fits).sort((a, b) => placeOf(a) - placeOf(b));
    const reason = errorText(error) + (asked && ` (${shownAddress(asked)})`);
    if (!other) throw Object.assign(error as Error, { message: reason });
    options.log(`The kept engine script ${other.offer.name} is used: ${reason}`);
    return other;
  }
}

async function download(url: string, { ms, maxBytes }: typeof documentLimit): Promise<Uint8Array> {
  const { status, bytes } = await fetchBytes(url, { signal: AbortSignal.timeout(ms), maxBytes });
  if (status !== 200) throw new Error(`The server answered ${status}`);
  return bytes;
}
