/*
 * Calls handlers of the core directly with a connection of its own, so that tests can ask and wait
 * without a socket. Each ask queues a resolver and then runs the handler; send records the answer
 * and gives it to the oldest resolver. Aborting the connection's signal plays the loss of the
 * page.
 */
import { type FromCore, fromCore, type ToCore } from "../../../src/shared/messages/index.ts";
import type { CoreConnection, CoreHandlers } from "../core.ts";

export interface JobClient<K extends keyof ToCore> {
  readonly connection: CoreConnection;
  /** Everything that was answered, in order, as the application would decode it. */
  readonly answers: { name: keyof FromCore; message: unknown }[];
  readonly logged: string[];
  /** Sends a request and gives the next answer. */
  ask<A extends keyof FromCore>(request: K, message: ToCore[K], answer: A): Promise<FromCore[A]>;
  /** The page is gone. */
  leave(): void;
}

/** The application's side of one job of the core, for tests. */
export function jobClient<K extends keyof ToCore>(handlers: Pick<CoreHandlers, K>): JobClient<K> {
  const lost = new AbortController();
  const answers: { name: keyof FromCore; message: unknown }[] = [];
  const logged: string[] = [];
  const waiting: ((answer: { name: keyof FromCore; message: unknown }) => void)[] = [];
  const connection: CoreConnection = {
    signal: lost.signal,
    send(name, message) {
      const type = fromCore[name] as unknown as {
        toBytes(value: unknown): Uint8Array;
        fromBytes(bytes: Uint8Array): unknown;
      };
      // The way through bytes gives tests what the decoder yields, not the object that the handler
      // passed.
      const answer = { name, message: type.fromBytes(type.toBytes(message)) };
      answers.push(answer);
      // Matched by order alone; an answer that nobody waits for is only recorded.
      waiting.shift()?.(answer);
    },
    log: (text) => logged.push(text),
  };
  return {
    connection,
    answers,
    logged,
    async ask(request, message, expected) {
      // Queued before the handler runs, because a handler may send before it returns.
      const answer = new Promise<{ name: keyof FromCore; message: unknown }>((resolve) => waiting.push(resolve));
      const handler = handlers[request] as (message: unknown, connection: CoreConnection) => void | Promise<void>;
      await handler(message, connection);
      const { name, message: received } = await answer;
      // Several asks at once can get each other's answers, and then this throws.
      if (name !== expected) throw new Error(`${String(request)} was answered with ${name}`);
      return received as never;
    },
    leave: () => lost.abort(),
  };
}
