import type { CoreHandlers } from "./core.ts";

type Missing =
  | "DesktopCastCommand"
  | "CastGatewayCommand"
  | "StartTorrentSignal"
  | "StopTorrentSignal"
  | "PrepareTorrentEngineSwitchSignal"
  | "StartBackgroundTorrentDownloadSignal"
  | "StopBackgroundTorrentDownloadSignal";

const notHere = (what: string) => `${what} not available on this host.`;
const torrents = notHere("Torrents are");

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
  CastGatewayCommand: ({ requestId }, connection) =>
    connection.send("CastGatewayResponse", {
      requestId,
      ok: false,
      errorCode: "unavailable",
      message: notHere("The gateway for receivers is"),
      payloadJson: "",
    }),
  StartTorrentSignal: ({ sessionId }, connection) =>
    connection.send("TorrentErrorSignal", { id: sessionId, message: torrents }),
  // Nothing runs, so it is true at once.
  StopTorrentSignal: ({ sessionId }, connection) =>
    connection.send("TorrentStatusSignal", {
      sessionId,
      state: "stopped",
      progress: 0,
      downloadSpeed: 0n,
      streamUrl: "",
      fileName: "",
      connectedSeeders: 0n,
      connectedLeechers: 0n,
      knownPeers: 0n,
    }),
  PrepareTorrentEngineSwitchSignal: ({ sessionId }, connection) =>
    connection.send("TorrentErrorSignal", { id: sessionId, message: torrents }),
  StartBackgroundTorrentDownloadSignal: ({ requestId }, connection) =>
    connection.send("TorrentErrorSignal", { id: requestId, message: torrents }),
  StopBackgroundTorrentDownloadSignal: () => {},
};
