export interface PushMessage {
  readonly id: string | null;
  readonly notification: { readonly title: string | null; readonly body: string | null } | null;
  readonly data: Readonly<Record<string, unknown>>;
}

export type PushCalls = {
  /** Refused when no push service is configured. Messages that waited for a page come before the answer. */
  initialise: { args: null; result: null };
  subscribe: { args: { topic: string }; result: null };
  unsubscribe: { args: { topic: string }; result: null };
};
