/** With which the socket between page and host is closed. */
export const linkCodes = {
  /** The host ends. */
  stopped: 1001,
  /** Nobody closed it: the connection broke. */
  broken: 1006,
  /** Another page took over. */
  replaced: 4001,
  /** The host doesn't know the page that wants to go on: it has been started anew, or the page was away for too long. */
  forgotten: 4002,
  /** The page gave a silent socket up and goes on over another one. */
  givenUp: 4003,
} as const;
