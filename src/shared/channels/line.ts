/** The host's `LineWatch`. */
export type LineCalls = {
  isGone: { args: { address: string | null }; result: boolean };
  back: { args: null; result: null };
};
