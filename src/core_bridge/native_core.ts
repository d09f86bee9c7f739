import { platform } from "../platform/index.ts";
import type { CoreFrame } from "../shared/host_protocol/index.ts";
import { log } from "../shared/log.ts";
import {
  appAnswers,
  coreLogName,
  type FromCore,
  playerAnswers,
  type ToCore,
  toCore,
} from "../shared/messages/index.ts";
import { type NextSignal, SignalStream } from "./signal_stream.ts";

type PayloadHandler = (payload: Uint8Array, binary: Uint8Array) => void;
export type HandlerTable = Map<string, PayloadHandler>;

const streams = new Map<string, SignalStream<unknown>>();
const nothing = new Uint8Array();

export function signalStream<K extends keyof FromCore>(name: K): SignalStream<FromCore[K]> {
  let stream = streams.get(name);
  if (!stream) {
    stream = new SignalStream<unknown>(name);
    streams.set(name, stream);
  }
  return stream as SignalStream<FromCore[K]>;
}

function handlersOf(types: Readonly<Record<string, { fromBytes(payload: Uint8Array): unknown }>>) {
  return Object.entries(types).map(([name, type]): [string, PayloadHandler] => [
    name,
    (payload) => signalStream(name as keyof FromCore).add(type.fromBytes(payload) as never),
  ]);
}

export function appCoreSignalHandlers(): HandlerTable {
  return new Map(handlersOf(appAnswers));
}

/** The player component refuses to stream torrents until this is true. */
export let playerHandlersAttached = false;

export function attachPlayerSignalHandlers(table: HandlerTable): void {
  for (const [name, handler] of handlersOf(playerAnswers)) table.set(name, handler);
  playerHandlersAttached = true;
}

/** Ends when the core takes messages. */
export async function startNativeCore(table: HandlerTable): Promise<void> {
  table.set(coreLogName, forwardNativeLog);
  const { core } = platform();
  core.prepare((message) => dispatchCoreMessage(table, message));
  await core.start();
}

/** Only at exit, after the store has been flushed. */
export function stopNativeCore(): Promise<void> {
  return platform().core.stop();
}

/** A bad message fails here, for the application's handler of uncaught errors, and is dropped. */
export function dispatchCoreMessage(table: HandlerTable, message: CoreFrame): void {
  const handler = table.get(message.name);
  if (!handler) throw new Error(`No handler for core message ${message.name}`);
  handler(message.payload, message.binary);
}

export function send<K extends keyof ToCore>(name: K, message: ToCore[K]): void {
  const type = toCore[name] as { toBytes(value: unknown): Uint8Array };
  platform().core.send({ name, payload: type.toBytes(message), binary: nothing });
}

/** Sends a request and takes the next answer that matches; it listens before it sends. */
export async function askCore<K extends keyof ToCore, A extends keyof FromCore>(
  name: K,
  message: ToCore[K],
  answerName: A,
  { signal, ...options }: NextSignal<FromCore[A]> = {},
): Promise<FromCore[A]> {
  const unsent = new AbortController();
  const stop = signal ? AbortSignal.any([signal, unsent.signal]) : unsent.signal;
  const answer = signalStream(answerName).next({ ...options, signal: stop });
  try {
    send(name, message);
  } catch (error) {
    unsent.abort(error);
  }
  return answer;
}

const logDecoder = new TextDecoder("utf-8", { fatal: true });

function forwardNativeLog(_: Uint8Array, binary: Uint8Array): void {
  const text = logDecoder.decode(binary);
  log(text, {
    name: text.startsWith("JS Console") ? "EngineJS" : "Core",
    level: text.startsWith("JS Console Error") ? 1000 : 800,
  });
}
