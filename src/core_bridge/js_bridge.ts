import { parseJsonOrText } from "../shared/json/ordered_json.ts";
import { errorText } from "../shared/log.ts";
import type { FromCore } from "../shared/messages/index.ts";
import { askCore, send, signalStream } from "./native_core.ts";

/** Answers null when the call is not for it. */
export type JsBridgeHandler = (payload: unknown) => Promise<unknown> | unknown;

let nextEvaluationId = 0;
const handlers: JsBridgeHandler[] = [];
let subscribed = false;

/** The result's text. Without a limit of its own: give a `signal` to stop waiting. */
export async function evaluateJs(code: string, signal?: AbortSignal): Promise<string> {
  const id = nextEvaluationId;
  nextEvaluationId = (nextEvaluationId + 1) & 0x7fffffff;
  const { result, error } = await askCore("JsEvalReq", { id, code }, "JsEvalRes", {
    matches: (answer) => answer.id === id,
    signal,
  });
  if (error) throw new Error(error);
  return result;
}

/** Offers the engine's calls into the application to the handler, after those that were there before. */
export function addJsBridgeHandler(handler: JsBridgeHandler): () => void {
  handlers.push(handler);
  if (!subscribed) {
    subscribed = true;
    signalStream("JsBridgeReq").listen((request) => void handleJsBridgeRequest(request));
  }
  return () => {
    const index = handlers.indexOf(handler);
    if (index >= 0) handlers.splice(index, 1);
  };
}

async function handleJsBridgeRequest({ id, payload }: FromCore["JsBridgeReq"]): Promise<void> {
  try {
    const result = JSON.stringify(await firstAnswer(parseJsonOrText(payload))) ?? "null";
    send("JsBridgeRes", { id, result, error: "" });
  } catch (error) {
    send("JsBridgeRes", { id, result: "", error: errorText(error) || "error" });
  }
}

async function firstAnswer(payload: unknown): Promise<unknown> {
  for (const handler of [...handlers]) {
    const answer = await handler(payload);
    if (answer !== null && answer !== undefined) return answer;
  }
  return null;
}
