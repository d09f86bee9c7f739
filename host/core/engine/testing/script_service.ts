/*
 * Serves a signed offer and the script it describes from one handler, with a new Ed25519 key pair
 * for each service. `offer` replaces the two texts that the handler reads, so it must be called
 * before a client asks; until then both are empty.
 */
import { createHash, generateKeyPairSync, sign } from "node:crypto";
import { webService } from "../../testing/web_service.ts";

export interface OfferedScript {
  readonly id: string;
  readonly code: string;
  readonly contract?: { readonly min: number; readonly max: number };
  /** Where the document says that it is; default: where it is. */
  readonly url?: string;
  /** Applied after signing. */
  readonly tamper?: "document" | "script";
}

export interface ScriptService {
  readonly url: string;
  readonly publicKey: string;
  offer(script: OfferedScript): void;
  close(): Promise<void>;
}

/** Offers signed engine scripts over HTTP. Other paths answer with what was asked. */
export async function startScriptService(): Promise<ScriptService> {
  const { publicKey, privateKey } = generateKeyPairSync("ed25519");
  let document = "";
  let code = "";
  const { url, close } = await webService(async (_, response, request) => {
    if (request.url === "/offer.json") return response.end(document);
    if (request.url === "/engine.js") return response.end(code);
    // Leads to a path that echoes, which shows what a client sends after following a redirect.
    if (request.url === "/moved") return response.writeHead(302, { location: "/echo" }).end();
    const body = (await request.toArray()).join("");
    response.writeHead(request.url?.startsWith("/missing") ? 404 : 200);
    response.end(JSON.stringify({ url: request.url, method: request.method, headers: request.headers, body }));
  });
  return {
    url: `${url}/offer.json`,
    publicKey: publicKey.export({ type: "spki", format: "der" }).toString("base64"),
    offer(script) {
      // The default address is relative: taken from `/offer.json` it leads to `/engine.js`.
      const { id, contract = { min: 1, max: 100 }, url = "engine.js" } = script;
      const sha256 = createHash("sha256").update(script.code).digest("hex");
      const offer = { channel: "stable", scriptId: id, name: `Script ${id}`, contract, url, sha256 };
      const payload = JSON.stringify(offer);
      // The signature covers the exact text, which is why the payload travels as a string and not
      // as a nested object.
      const signature = sign(null, Buffer.from(payload), privateKey).toString("base64");
      // One more space leaves the JSON's meaning alone but no longer matches the signature.
      document = JSON.stringify({ payload: script.tamper === "document" ? `${payload} ` : payload, signature });
      // Likewise for the script: it still runs, but its hash differs from the signed one.
      code = script.tamper === "script" ? `${script.code} ` : script.code;
    },
    close,
  };
}
