import { evaluateJs } from "../../core_bridge/index.ts";
import { jsonText, parseJson } from "../../shared/json/ordered_json.ts";
import { errorText, log } from "../../shared/log.ts";

/** A method of the engine script with its arguments. */
export interface EngineRequest {
  readonly method: string;
  readonly args: unknown;
}

/** The decoded answer; null when there is none or anything failed. The engine's limits are the callers'. */
export async function requestEngineData(request: EngineRequest, signal?: AbortSignal): Promise<unknown> {
  try {
    const call = encodeURIComponent(jsonText({ nameFunc: request.method, args: request.args }));
    return parseJson(await evaluateJs(`_MYAPP.requestDataJs(\`${call}\`).then(r => r)`, signal));
  } catch (error) {
    log(`error requestDataJs--->${errorText(error)}`);
    return null;
  }
}

/** The same, given up after a while; a late answer is dropped. */
export function requestEngineDataWithin(milliseconds: number, request: EngineRequest): Promise<unknown> {
  return requestEngineData(request, AbortSignal.timeout(milliseconds));
}
