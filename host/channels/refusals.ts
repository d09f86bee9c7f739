/*
 * Wraps each handler so that whatever it throws, at once or later, passes through one translating
 * function before it reaches the caller.
 */
import type { Handlers } from "../../src/shared/channels/index.ts";
import type { MethodHandlers } from "../../src/shared/host_protocol/index.ts";

/** The same handlers, but `refusalOf` decides what a failure of theirs becomes. */
export function withRefusals<Contract>(
  handlers: Handlers<Contract>,
  refusalOf: (error: unknown) => unknown,
): Handlers<Contract> {
  const guarded = Object.entries(handlers as MethodHandlers).map(([name, handler]) => [
    name,
    async (args: never, signal: AbortSignal) => {
      try {
        // Without the `await`, a rejected promise would slip past the `catch`. A call without
        // arguments gets an empty object, so handlers can take it apart.
        return await handler(args ?? ({} as never), signal);
      } catch (error) {
        throw refusalOf(error);
      }
    },
  ]);
  return Object.fromEntries(guarded) as Handlers<Contract>;
}
