/** Sockets for the search for devices in the network. All that they send goes to the group that such devices listen to. */
export type DiscoverySocketCalls = {
  /** This machine's own IPv4 addresses; those that only it can reach are left out. */
  localAddresses: { args: null; result: readonly string[] };
  /** Answers the socket's number. */
  open: { args: { address: string }; result: number };
  /** Answers whether it went out. */
  send: { args: { socket: number; text: string }; result: boolean };
  close: { args: { socket: number }; result: null };
};

export type DiscoverySocketEvent =
  | { readonly socket: number; readonly sender: string; readonly text: string }
  | { readonly socket: number; readonly failure: string };
