import { evaluateJs } from "../../core_bridge/index.ts";
import { isJsonObject } from "../../shared/json/ordered_json.ts";

/** As a browser would ask, which the translation service expects. */
const options = {
  method: "GET",
  redirect: "follow",
  impersonate: "chrome-mobile",
  headers: { accept: "application/json,text/plain,*/*", "accept-language": "es-ES,es;q=0.9,en;q=0.8" },
};

/** The body of the service's answer, fetched by the content engine. */
export async function fetchTranslationThroughEngine(url: string, signal: AbortSignal): Promise<string> {
  const request = `${JSON.stringify(url)}, ${JSON.stringify(options)}`;
  const answer = JSON.parse(await evaluateJs(`_native_fetch(${request}).then(JSON.parse)`, signal));
  if (!isJsonObject(answer)) throw new Error("Invalid native translation response.");
  if (answer.status === 200 && typeof answer.body === "string") return answer.body;
  throw new Error(`Translation service returned HTTP ${answer.status}.`);
}
