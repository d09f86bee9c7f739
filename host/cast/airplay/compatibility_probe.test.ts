/*
 * Runs the probe against a scripted server on this machine and checks at which stage it ends for
 * each kind of unfit receiver. A case lists the answers, startReceiver gives them in turn, and the
 * test compares the statuses of the stages. No case gets past the pairing, so sealed messages
 * aren't needed here and rtspReady stays false.
 */
import { once } from "node:events";
import { type AddressInfo, createServer } from "node:net";
import { afterEach, expect, test } from "vitest";
import { probeReceiver } from "./compatibility_probe.ts";
import { KnownReceivers } from "./known_receivers.ts";
import { writePropertyList } from "./property_list.ts";
import { RtspMessageReader, writeRtspMessage } from "./rtsp_messages.ts";
import { SrpServer } from "./srp.ts";
import { pairingEntry, writeTlv8 } from "./tlv8.ts";

/**
 * Replaced by startReceiver; until then afterEach has something harmless to call.
 */
let stop: () => void = () => {};
afterEach(() => stop());

type Answer = readonly [status: number, body?: Uint8Array];
/**
 * Written in capitals while the target has "aa:bb": the comparison of ids ignores case.
 */
const info = writePropertyList({ deviceID: "AA:BB", name: "TV" });
const empty: Answer = [200];
/**
 * Real values from an SRP server, so that the sender can work out a proof, which the script then
 * refuses.
 */
const { salt, publicKey } = new SrpServer("1111");
const begun = writeTlv8([
  [pairingEntry.state, Uint8Array.of(2)],
  [pairingEntry.salt, salt],
  [pairingEntry.publicKey, publicKey],
]);
const refused = writeTlv8([[pairingEntry.error, Uint8Array.of(2)]]);

/** Answers its questions in this order, and then hangs up. */
async function startReceiver(answers: readonly Answer[]): Promise<number> {
  const server = createServer((socket) => {
    const reader = new RtspMessageReader();
    // A copy for each connection, so each one starts at the first answer.
    const rest = [...answers];
    socket.on("error", () => {});
    socket.on("data", (bytes) => {
      for (const _ of reader.read(bytes)) {
        // Once the answers are used up the status is 0, which means hanging up.
        const [status, body] = rest.shift() ?? [0];
        if (status) socket.write(writeRtspMessage(`RTSP/1.0 ${status} OK`, {}, body));
        else socket.destroy();
      }
    });
  });
  // Port 0 lets the system choose a free one, which can be read only once the server listens.
  server.listen(0, "127.0.0.1");
  stop = () => void server.close();
  await once(server, "listening");
  return (server.address() as AddressInfo).port;
}

/**
 * What a case without features of its own announces; it is enough to pass the features stage.
 */
const able = "0x0,0x30000";

test.each<[string, { answers: readonly Answer[]; features?: string; id?: string; ends: string[]; pin?: boolean }]>([
  ["says yes to everything and means nothing", { answers: [empty, empty, empty], ends: ["failed"] }],
  ["has another name than the chosen one", { answers: [[200, info]], id: "cc:dd", ends: ["failed"] }],
  ["is of the older kind", { answers: [[200, info]], features: "0x5A7FFEE6,0x0", ends: ["passed", "blocked"] }],
  ["wants a code", { answers: [[200, info], [470]], ends: ["passed", "passed", "blocked"], pin: true }],
  ["can't pair", { answers: [[200, info], empty], ends: ["passed", "passed", "blocked"] }],
  [
    "refuses the proof",
    {
      answers: [
        [200, info],
        [200, begun],
        [200, refused],
      ],
      ends: ["passed", "passed", "blocked"],
    },
  ],
  [
    "has endless answers",
    {
      answers: [
        [200, info],
        [200, Buffer.alloc(1e6)],
      ],
      ends: ["passed", "passed", "failed"],
    },
  ],
  ["goes away", { answers: [[200, info]], ends: ["passed", "passed", "failed"] }],
])("a receiver that %s is never ready", async (_, { answers, features = able, id = "aa:bb", ends, pin = false }) => {
  const port = await startReceiver(answers);
  // The producer port is never used, since each case ends before the producer is asked.
  const target = { id, name: "TV", model: "", address: "127.0.0.1", port, features, producerPort: 1 };
  const videos = { addressFor: async () => "http://films.test/film.m3u8" };
  const report = await probeReceiver(target, { videos, known: new KnownReceivers() });
  // A case names only the stages up to the one that ends the probe. With three of them, three
  // "skipped" make up the six.
  const skipped = Array.from({ length: 6 - ends.length }, () => "skipped");
  expect((report.stages as { status: string }[]).map(({ status }) => status)).toEqual([...ends, ...skipped]);
  expect(report).toMatchObject({ readyForMediaTrial: false, requiresPin: pin, rtspReady: false });
});
