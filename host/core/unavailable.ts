import type { CoreHandlers } from "./core.ts";

type Missing = "DesktopCastCommand";

const notHere = (what: string) => `${what} not available on this host.`;

/** Refuses what this host has no job for, so that nobody waits for an answer that never comes. */
export const unavailable: Pick<CoreHandlers, Missing> = {
  DesktopCastCommand: ({ requestId }, connection) =>
    connection.send("DesktopCastResponse", {
      requestId,
      tag: 0n,
      ok: false,
      errorCode: "unavailable",
      message: notHere("Sending to receivers is"),
      payloadJson: "",
    }),
};
