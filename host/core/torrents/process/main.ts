// Streams and downloads torrents for the host, which talks to it over the channel between the processes.
import { errorText } from "../../../../src/shared/log.ts";
import type { FromTorrents, PeerScope, ToTorrents } from "../messages.ts";
import { Jobs } from "./jobs.ts";
import { StreamServer } from "./stream_server.ts";
import { Swarm } from "./swarm.ts";

const [scope] = process.argv.slice(2);
const log = (line: string) => console.error(line);
const jobs = new Jobs({
  swarm: new Swarm(scope as PeerScope, log),
  server: new StreamServer(),
  // Fails when the host is gone, which ends this soon.
  send: (answer: FromTorrents) => process.send?.(answer, () => {}),
});
process.on("message", (request: ToTorrents) => {
  jobs.receive(request).catch((error) => log(`torrents: ${errorText(error)}`));
});

// The host decides when this ends; a key press in its terminal reaches both.
process.on("SIGINT", () => {});
process.on("disconnect", () => jobs.close().finally(() => process.exit()));
