/*
 * Measures how long each of the two searches for receivers needs to list one that has answered in
 * the network. For both entries of `searches`, `run` repeats `msFromAnswerToList` and holds the
 * median against the allowed time. A round announces a service of its own, starts the search and
 * hears the answer through a separate multicast DNS listener, so that both moments come from one
 * clock.
 */
import { createServer } from "node:net";
import createMulticastDns from "multicast-dns";
import { AirPlayReceivers } from "../host/cast/airplay/airplay_receivers.ts";
import { GoogleCastSender } from "../host/cast/google_cast/google_cast_sender.ts";
import { announce } from "../sample/receivers/own_machine.ts";
import { againstAllowedTime, type Measurement } from "./measurement.ts";
import { median } from "./median.ts";

const allowedMs = 2000;
const runs = 5;

interface Search {
  readonly type: string;
  readonly facts: Readonly<Record<string, string>>;
  /** Answers how to end it. */
  start(onFound: (name: string) => void): () => void;
}

const log = () => {};
const searches: Readonly<Record<string, Search>> = {
  "Google Cast": {
    type: "_googlecast._tcp.local",
    facts: { id: "bench", fn: "Bench" },
    start(onFound) {
      const sender = new GoogleCastSender({
        onReceivers: (receivers) => receivers.forEach(({ id }) => void onFound(id)),
        onReport: log,
        log,
      });
      sender.handlers.discover({}, AbortSignal.timeout(60_000));
      return () => sender.stopDiscovery();
    },
  },
  AirPlay: {
    type: "_airplay._tcp.local",
    facts: { deviceid: "bench", features: "0x0,0x30000" },
    start(onFound) {
      const receivers = new AirPlayReceivers({ onUpsert: ({ id }) => onFound(String(id)), onRemoved: log, log });
      receivers.start();
      return () => receivers.stop();
    },
  },
};

/** From a receiver's answer in the network to its place in the list. */
export async function run(): Promise<Measurement[]> {
  const rows: Measurement[] = [];
  for (const [name, search] of Object.entries(searches)) {
    const times: number[] = [];
    // One round after the other, as they all announce the same name.
    while (times.length < runs) times.push(await msFromAnswerToList(search));
    rows.push(againstAllowedTime(`${name} receiver in the list`, median(times), allowedMs));
  }
  return rows;
}

async function msFromAnswerToList({ type, facts, start }: Search): Promise<number> {
  const server = createServer().listen(0);
  const { port } = server.address() as { port: number };
  const conceal = announce({ type, name: `Bench-${process.pid}`, port, facts });
  // Has to listen before the search starts, or it could miss the answer and `answered` would never
  // resolve.
  const listener = createMulticastDns();
  const answered = new Promise<number>((resolve) => {
    listener.on("response", ({ answers }) => {
      if (answers.some((answer) => answer.name.startsWith("Bench-"))) resolve(performance.now());
    });
  });
  let stop = () => {};
  // The executor runs at once, so `stop` is already the search's own when the `finally` needs it.
  const found = new Promise<number>((resolve) => {
    stop = start((id) => {
      if (id === "bench") resolve(performance.now());
    });
  });
  try {
    // Both sockets get the same answer, in either order. Found at 105.2 ms and heard at 105.4 ms
    // counts as 0, not as -0.2.
    return Math.max(0, (await found) - (await answered));
  } finally {
    stop();
    conceal();
    listener.destroy();
    server.close();
  }
}
