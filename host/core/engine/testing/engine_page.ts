/*
 * Plays the application towards the engine: requests go out as frames through the given `post`,
 * and frames that come back are handed to `receive`. There a log line is kept, a bridge call is
 * answered through `answerBridge`, and any other message settles the longest waiting promise under
 * its key. The asking methods register their waiter before they send, so that an answer arriving
 * during the send still finds it.
 */
import type { CoreFrame } from "../../../../src/shared/host_protocol/index.ts";
import { coreLogName, type FromCore, fromCore, type ToCore, toCore } from "../../../../src/shared/messages/index.ts";

/** The application's side of the engine's messages. */
export class EnginePage {
  readonly logged: string[] = [];
  /** Answers the engine's calls; what it throws is the call's error. */
  answerBridge: (payload: unknown) => unknown = () => null;
  readonly #post: (frame: CoreFrame) => void;
  /**
   * Keyed by message name, for evaluations with the id added, such as `JsEvalRes 3`. The longest
   * waiting comes first in each list.
   */
  readonly #waiting = new Map<string, ((message: never) => void)[]>();
  #lastId = 0;

  constructor(post: (frame: CoreFrame) => void) {
    this.#post = post;
  }

  /** The value, or an error with the engine's text. */
  async evaluate(code: string): Promise<unknown> {
    const id = ++this.#lastId;
    const answer = this.#next("JsEvalRes", id);
    this.send("JsEvalReq", { id, code });
    const { result, error } = await answer;
    if (error) throw new Error(error);
    return JSON.parse(result);
  }

  /**
   * The encoding escapes backticks, `$` and backslashes, so no argument can end the template
   * literal or put code into it.
   */
  call(nameFunc: string, args: unknown = {}): Promise<unknown> {
    const text = encodeURIComponent(JSON.stringify({ nameFunc, args }));
    return this.evaluate(`_MYAPP.requestDataJs(\`${text}\`).then(r => r)`);
  }

  async boot(storageDir: string, force = false): Promise<FromCore["BootScriptRes"]> {
    const answer = this.#next("BootScriptRes");
    this.send("BootScriptReq", { channel: "stable", storageDir, force });
    return answer;
  }

  async start(restart: boolean): Promise<FromCore["JsInitRes"]> {
    const answer = this.#next("JsInitRes");
    this.send("JsInitReq", { payload: "native", restart });
    return answer;
  }

  send<K extends keyof ToCore>(name: K, message: ToCore[K]): void {
    const type = toCore[name] as { toBytes(value: unknown): Uint8Array };
    this.#post({ name, payload: type.toBytes(message), binary: new Uint8Array() });
  }

  receive(frame: CoreFrame): void {
    if (frame.name === coreLogName) {
      this.logged.push(new TextDecoder().decode(frame.binary));
      return;
    }
    const message = fromCore[frame.name as keyof FromCore].fromBytes(frame.payload) as never;
    if (frame.name === "JsBridgeReq") {
      void this.#answer(message);
      return;
    }
    // Evaluations may finish in another order than they were asked, so their id picks the waiter.
    // Other answers go by name alone, in the order of asking.
    const key = frame.name === "JsEvalRes" ? `${frame.name} ${(message as { id: number }).id}` : frame.name;
    const waiting = this.#waiting.get(key)?.shift();
    if (!waiting) throw new Error(`Nobody asked for ${key}`);
    waiting(message);
  }

  /**
   * Payload that can't be parsed and errors of `answerBridge` both go back as the call's error, so
   * the engine gets an answer in these cases, too.
   */
  async #answer({ id, payload }: FromCore["JsBridgeReq"]): Promise<void> {
    try {
      const answer = await this.answerBridge(JSON.parse(payload));
      this.send("JsBridgeRes", { id, result: JSON.stringify(answer), error: "" });
    } catch (error) {
      this.send("JsBridgeRes", { id, result: "", error: (error as Error).message });
    }
  }

  #next<K extends keyof FromCore>(name: K, id?: number): Promise<FromCore[K]> {
    const key = id === undefined ? name : `${name} ${id}`;
    return new Promise((resolve) => {
      // The executor runs at once, so the waiter is in place as soon as `#next` returns.
      this.#waiting.set(key, [...(this.#waiting.get(key) ?? []), resolve]);
    });
  }
}
