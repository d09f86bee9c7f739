import type { ChannelPeer, StreamListener } from "../host_protocol/index.ts";

// A contract maps each method of a channel to its `args` and `result`. `args: null`: there are none. `result: null`:
// the answer only tells that the work is done.

type ArgsOf<Call> = Call extends { args: infer Args } ? Args : never;
type ResultOf<Call> = Call extends { result: infer Result } ? Result : never;

/** Answers every method of a contract. */
export type Handlers<Contract> = {
  readonly [M in keyof Contract]: (args: ArgsOf<Contract[M]>, signal: AbortSignal) => Answer<ResultOf<Contract[M]>>;
};
type Answer<Result> = [Result] extends [null] ? unknown : Result | Promise<Result>;

/** Calls the methods of a contract. */
export type Caller<Contract> = <M extends keyof Contract & string>(
  method: M,
  ...args: CallArgs<Contract[M]>
) => CallResult<Contract[M]>;

type CallArgs<Call> =
  null extends ArgsOf<Call> ? [args?: ArgsOf<Call>, signal?: AbortSignal] : [args: ArgsOf<Call>, signal?: AbortSignal];
type CallResult<Call> = Promise<[ResultOf<Call>] extends [null] ? void : ResultOf<Call>>;

/** A `ChannelPeer` held to contracts by channel: `Asked` are those that the other end answers, `Own` those of this end. */
export interface TypedPeer<Asked, Own, Events> extends Pick<ChannelPeer, "closed" | "sendCore"> {
  call<N extends keyof Asked & string, M extends keyof Asked[N] & string>(
    channel: N,
    method: M,
    ...args: CallArgs<Asked[N][M]>
  ): CallResult<Asked[N][M]>;
  handle<N extends keyof Own & string>(channel: N, handlers: Handlers<Own[N]>): () => void;
  listen<N extends keyof Events & string>(stream: N, listener: StreamListener<Events[N]>): () => void;
  emit<N extends keyof Events & string>(stream: N, event: Events[N]): void;
}
