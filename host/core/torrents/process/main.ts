// Streams and downloads torrents for the host, which talks to it over the channel between the processes.
import { errorText } from "../../../../src/shared/log.ts";
import type { PeerScope } from "../../../media/relay/guarded_connections.ts";
import { isAboutLine, LentLine } from "../../../web/lent_line.ts";
import type { FromTorrents, ToTorrents } from "../messages.ts";
import { guardRequests } from "./guarded_requests.ts";
import { StreamServer } from "./stream_server.ts";

const scope = process.argv[2] as PeerScope;
guardRequests(scope);
const line = new LentLine();
// They load the library.
const [{ Jobs }, { Swarm }] = await Promise.all([import("./jobs.ts"), import("./swarm.ts")]);

const log = (line: string) => console.error(line);
const jobs = new Jobs({
  swarm: new Swarm(scope, line, log),
  server: new StreamServer(),
  turns: line.turns,
  // Fails when the host is gone, which ends this soon.
  send: (answer: FromTorrents) => process.send?.(answer, () => {}),
});
process.on("message", (request: ToTorrents) => {
  if (isAboutLine(request)) return;
  jobs.receive(request).catch((error) => log(`torrents: ${errorText(error)}`));
});

// The library leaves it unhandled when the line breaks in the middle of a tracker's answer.
process.on("unhandledRejection", (error) => log(`torrents: ${errorText(error)}`));
// The host decides when this ends; a key press in its terminal reaches both.
process.on("SIGINT", () => {});
process.on("disconnect", () => jobs.close().finally(() => process.exit()));
