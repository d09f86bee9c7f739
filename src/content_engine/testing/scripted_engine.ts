import type { CoreConnection, CoreHandlers } from "../../../host/core/core.ts";
import { jsonText } from "../../shared/json/ordered_json.ts";
import type { EngineRequest } from "../requests/engine_request.ts";

type Method = (args: never) => unknown;

/** Stands in for the engine script: tests say what each method answers, and when. */
export class ScriptedEngine {
  readonly #methods: Readonly<Record<string, Method>>;
  readonly #bridgeCalls = new Map<number, (answer: string) => void>();
  #connection: CoreConnection | null = null;
  #lastBridgeCall = 0;
  readonly calls: EngineRequest[] = [];

  /** A method that isn't there answers null. */
  constructor(methods: Readonly<Record<string, Method>>) {
    this.#methods = methods;
  }

  readonly handlers: Pick<CoreHandlers, "JsEvalReq" | "JsBridgeRes"> = {
    JsEvalReq: async ({ id, code }, connection) => {
      this.#connection = connection;
      const call = JSON.parse(decodeURIComponent(code.split("`")[1]!));
      this.calls.push({ method: call.nameFunc, args: call.args });
      try {
        const answer = await this.#methods[call.nameFunc]?.(call.args as never);
        connection.send("JsEvalRes", { id, result: jsonText(answer ?? null), error: "" });
      } catch (error) {
        connection.send("JsEvalRes", { id, result: "", error: String(error) });
      }
    },
    JsBridgeRes: ({ id, result, error }) => {
      this.#bridgeCalls.get(id)?.(error ? `error: ${error}` : result);
    },
  };

  countOf(method: string): number {
    return this.calls.filter((call) => call.method === method).length;
  }

  /** Sends a part of the options; answers "null" when nobody listens. */
  sendOptions(result: unknown, { isLast = false, request = this.#lastOptionsRequest } = {}): Promise<string> {
    const id = ++this.#lastBridgeCall;
    const message = { action: "ResultGenerator", _generatorRequestId: request, resultGenerator: { isLast, result } };
    this.#connection!.send("JsBridgeReq", { id, payload: JSON.stringify(message) });
    return new Promise((resolve) => this.#bridgeCalls.set(id, resolve));
  }

  get #lastOptionsRequest(): unknown {
    const call = this.calls.findLast(({ method }) => method === "getInfoMediasOptOrDeepLinks")!;
    return (call.args as { readonly _generatorRequestId: string })._generatorRequestId;
  }
}
