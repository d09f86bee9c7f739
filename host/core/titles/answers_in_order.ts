import type { CoreConnection } from "../core.ts";

/**
 * Answers that name no request belong to the oldest one that waits. Work goes on side by side; each answer is held
 * back until those of the earlier requests of its kind are sent.
 */
export class AnswersInOrder {
  readonly #last = new WeakMap<CoreConnection, Promise<unknown>>();

  async send<T>(connection: CoreConnection, work: Promise<T>, send: (answer: T) => void): Promise<void> {
    const earlier = this.#last.get(connection);
    const sent = (async () => {
      await earlier;
      send(await work);
    })();
    this.#last.set(
      connection,
      sent.catch(() => {}),
    );
    await sent;
  }
}
