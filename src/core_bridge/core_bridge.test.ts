import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { type Platform, setPlatform } from "../platform/index.ts";
import type { CoreFrame } from "../shared/host_protocol/index.ts";
import { type LogLine, setLogSink } from "../shared/log.ts";
import { type FromCore, fromCore, ItemBox, type ToCore, toCore } from "../shared/messages/index.ts";
import { addJsBridgeHandler, evaluateJs, PersistentBox, signalStream } from "./index.ts";
import { appCoreSignalHandlers, dispatchCoreMessage, startNativeCore } from "./native_core.ts";

type Sent = { [K in keyof ToCore]: [name: K, message: ToCore[K]] }[keyof ToCore];

/** A core whose answers the test gives. */
const sent: Sent[] = [];
const lines: LogLine[] = [];
let onSend: (...message: Sent) => void = () => {};
let post: (frame: CoreFrame) => void;

function answer<K extends keyof FromCore>(name: K, message: FromCore[K]): void {
  const type = fromCore[name] as { toBytes(value: unknown): Uint8Array };
  post({ name, payload: type.toBytes(message), binary: new Uint8Array() });
}

const settle = () => vi.advanceTimersByTimeAsync(0);

beforeEach(async () => {
  vi.useFakeTimers();
  sent.length = lines.length = 0;
  onSend = () => {};
  setLogSink((line) => lines.push(line));
  setPlatform({
    core: {
      prepare: (next: typeof post) => {
        post = next;
      },
      start: async () => {},
      send: ({ name, payload }: CoreFrame) => {
        const message = [name, toCore[name as keyof ToCore].fromBytes(payload)] as unknown as Sent;
        sent.push(message);
        onSend(...message);
      },
      stop: async () => {},
    },
  } as Partial<Platform> as Platform);
  await startNativeCore(appCoreSignalHandlers());
});

afterEach(() => {
  vi.useRealTimers();
  setPlatform(null);
});

test("messages wait for the first listener, and later go to those who listen", async () => {
  const stream = signalStream("GetFavLengthResp");
  answer("GetFavLengthResp", { count: 1 });
  const first: number[] = [];
  const second: number[] = [];
  const stop = stream.listen(({ count }) => first.push(count));
  stream.listen(({ count }) => second.push(count));
  answer("GetFavLengthResp", { count: 2 });
  await settle();
  stop();
  answer("GetFavLengthResp", { count: 3 });
  await settle();
  expect([first, second]).toEqual([
    [1, 2],
    [1, 2, 3],
  ]);
});

test("a bad message fails alone", () => {
  const table = appCoreSignalHandlers();
  const message =
    (name: string, ...payload: number[]) =>
    () =>
      dispatchCoreMessage(table, { name, payload: new Uint8Array(payload), binary: new Uint8Array() });
  expect(message("Nonsense")).toThrow("No handler for core message Nonsense");
  expect(message("GetResourcesResp", 1, 1)).toThrow("Some input bytes were not read");
  expect(message("GetResourcesResp", 1)).not.toThrow();
});

test("the core's lines reach the log under their names", () => {
  const binary = new TextEncoder().encode("JS Console Error: x");
  post({ name: "CoreLog", payload: new Uint8Array(), binary });
  expect(lines).toEqual([{ text: "JS Console Error: x", name: "EngineJS", level: 1000 }]);
});

test("writes go one by one; a read sees those before it; a lost answer holds nobody for ever", async () => {
  const box = new PersistentBox();
  const writes = [box.set("volume", 2), box.set("bad", 5n as never), box.flush()];
  const read = box.get("volume");
  await settle();
  expect(sent).toEqual([
    ["SetDynamicRequest", { requestId: expect.any(Number), key: "volume", value: { kind: "Float", value: 2 } }],
  ]);
  await vi.advanceTimersByTimeAsync(10_000);
  expect(sent.map(([name]) => name)).toEqual(["SetDynamicRequest", "FlushGlobalBoxRequest"]);
  onSend = (name, message) => {
    if (name === "GetDynamicRequest") {
      answer("GetDynamicResponse", { ...message, value: { kind: "Int", value: 7 }, info: "", error: "" });
    }
  };
  answer("FlushGlobalBoxResponse", {
    requestId: (sent[1]![1] as { requestId: number }).requestId,
    success: true,
    error: "",
  });
  expect(await Promise.all([...writes, read])).toEqual([false, false, true, 7]);
  expect(lines.map((line) => line.text)).toEqual([
    "PersistentBox.set(bad) rejected unsupported value: bigint",
    expect.stringMatching(/^PersistentBox\.set\(volume\) failed: No answer for request \d+$/),
  ]);
});

test("deleting from the history takes the progress along, unless the first step fails", async () => {
  const box = new PersistentBox();
  let success = true;
  onSend = (name, message) => {
    if (name === "DelHistReq") answer("HistMutationResponse", { requestId: message.requestId, success, error: "" });
    if (name === "GetDelIdsProg") answer("ProgMutationResponse", { requestId: message.requestId, success, error: "" });
  };
  expect(await box.deleteHistory("a")).toBe(true);
  success = false;
  expect(await box.deleteHistory("b")).toBe(false);
  expect(sent).toMatchObject([
    ["DelHistReq", { id: "a" }],
    ["GetDelIdsProg", { ids: ["a"] }],
    ["DelHistReq", { id: "b" }],
  ]);
});

test("progress reads get their own answers, one after the other", async () => {
  const box = new PersistentBox();
  onSend = (name, message) => {
    if (name !== "GetProgReq") return;
    answer("GetProgRes", { item: { id: "stranger", seconds: 1, ratio: 1 } });
    answer("GetProgRes", { item: message.id === "b" ? null : { id: message.id, seconds: 60, ratio: 0.5 } });
  };
  const reads = ["a", "b", "c"].map((id) => box.readProgress(id));
  expect((await Promise.all(reads)).map((item) => item?.id)).toEqual(["a", undefined, "c"]);
});

test("a new favourite carries the time at which its turn came", async () => {
  const item = ItemBox.make({ id: "a", title: "A", type: "movie", updatedAt: 1, idProvPairsSlug: "{}" });
  void new PersistentBox().toggleFavorite(false, item);
  await settle();
  expect(sent).toEqual([
    ["SetFavRequest", { requestId: expect.any(Number), item: { ...item, updatedAt: Date.now() } }],
  ]);
});

test("evaluations take their own answers", async () => {
  const results = [evaluateJs("1"), evaluateJs("2")];
  const [first, second] = sent.map(([, message]) => (message as { id: number }).id);
  answer("JsEvalRes", { id: second!, result: "ignored", error: "no" });
  answer("JsEvalRes", { id: first!, result: "one", error: "" });
  expect(await Promise.allSettled(results)).toMatchObject([{ value: "one" }, { reason: { message: "no" } }]);
});

test("a call of the engine goes to the first handler that takes it", async () => {
  const stops = [
    addJsBridgeHandler(() => null),
    addJsBridgeHandler((payload) => {
      if (payload === "abc") throw new Error("broken");
      return (payload as { a?: number }).a ?? null;
    }),
  ];
  for (const [id, payload] of ['{"a":5}', "{}", "abc"].entries()) answer("JsBridgeReq", { id, payload });
  await settle();
  // Each is answered when its handlers have finished.
  expect(sent).toHaveLength(3);
  expect(sent).toEqual(
    expect.arrayContaining([
      ["JsBridgeRes", { id: 0, result: "5", error: "" }],
      ["JsBridgeRes", { id: 1, result: "null", error: "" }],
      ["JsBridgeRes", { id: 2, result: "", error: "broken" }],
    ]),
  );
  for (const stop of stops) stop();
});
