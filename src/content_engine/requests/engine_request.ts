import { evaluateJs } from "../../core_bridge/index.ts";
import { jsonText, parseJson } from "../../shared/json/ordered_json.ts";
import { errorText, log } from "../../shared/log.ts";

/** A method of the engine script with its arguments. */
export interface EngineRequest {
  readonly method: string;
  readonly args: unknown;
}

/** The engine's answer as it is. Fails when the engine does. */
export function callEngine({ method, args }: EngineRequest, signal?: AbortSignal): Promise<string> {
  const call = encodeURIComponent(jsonText({ nameFunc: method, args }));
  return evaluateJs(`_MYAPP.requestDataJs(\`${call}\`).then(r => r)`, signal);
}

/** The decoded answer; null when there is none or anything failed. The engine's limits are the callers'. */
export async function requestEngineData(request: EngineRequest, signal?: AbortSignal): Promise<unknown> {
  try {
    return parseJson(await callEngine(request, signal));
  } catch (error) {
    log(`error requestDataJs--->${errorText(error)}`);
    return null;
  }
}

/** The same, given up after a while; a late answer is dropped. */
export function requestEngineDataWithin(milliseconds: number, request: EngineRequest): Promise<unknown> {
  return requestEngineData(request, AbortSignal.timeout(milliseconds));
}
