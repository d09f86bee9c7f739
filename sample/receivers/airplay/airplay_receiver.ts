/*
 * Runs a server on a free port, announces it, and lets senders play films by address on the given
 * screen. Each connection has its own message reader and `Visitor`, whose `answer` turns a message
 * into a reply. Pairing comes first: until it succeeds only "/info" and "/pair-setup" are served,
 * and once it yields a session key the connection is sealed both ways. SETUP then opens a second
 * server for events, with keys from the same pairing. `#showing` links a visitor to its film on
 * the screen and is null when there is none.
 */
import { createHash, createPrivateKey, createPublicKey } from "node:crypto";
import { once } from "node:events";
import { type AddressInfo, createServer, type Server, type Socket } from "node:net";
import { propertyListType, readPropertyList, writePropertyList } from "../../../host/cast/airplay/property_list.ts";
import { type RtspMessage, RtspMessageReader, writeRtspMessage } from "../../../host/cast/airplay/rtsp_messages.ts";
import { channelKeys, SealedChannel } from "../../../host/cast/airplay/sealed_channel.ts";
import { SrpServer, sameProof } from "../../../host/cast/airplay/srp.ts";
import { pairingEntry, readTlv8, writeTlv8 } from "../../../host/cast/airplay/tlv8.ts";
import { codeForEverybody } from "../../../host/cast/airplay/transient_pairing.ts";
import { announce, isOwnAddress } from "../own_machine.ts";
import type { Screen, Showing } from "../screen/screen.ts";

interface Reply {
  readonly status: number;
  readonly type?: string;
  readonly body?: Uint8Array;
  /** Seals all that follows. */
  readonly sessionKey?: Buffer;
}

const ok: Reply = { status: 200 };
/** Video of the newer kind, and pairing without a code. */
const features = "0x0,0x30000";
const wrongCode = 2;

/** An AirPlay receiver that plays films by their address on the screen. */
export async function startAirPlayReceiver(screen: Screen, id: string): Promise<() => Promise<void>> {
  // The first twelve characters in pairs: "a1b2c3d4e5f6…" becomes "A1:B2:C3:D4:E5:F6".
  const deviceId = id.slice(0, 12).toUpperCase().match(/../g)!.join(":");
  const key = keyOf(id);
  // The same features as in the text above, whose second half is the upper 32 bits. It multiplies
  // because `<<` works on 32 bits only; the product, 844424930131968, is still exact as a number.
  const info = { deviceID: deviceId, name: screen.name, model: "Sample", features: 0x30000 * 2 ** 32, pk: key };
  const sockets = new Set<Socket>();

  const serve = (socket: Socket) => {
    const reader = new RtspMessageReader();
    const visitor = new Visitor(screen, info);
    let sealed: SealedChannel | null = null;
    socket.on("data", async (bytes) => {
      try {
        // Whether the bytes are sealed is settled once for the whole chunk; a key gained inside
        // the loop counts from the next chunk on.
        for (const message of reader.read(sealed?.open(bytes) ?? bytes)) {
          const { status, type, body, sessionKey } = await visitor.answer(message);
          // The reply repeats the protocol of the request line, so "GET /info HTTP/1.1" is
          // answered as HTTP/1.1.
          const [, , protocol = "RTSP/1.0"] = message.firstLine.split(" ");
          const headers = { CSeq: message.headers.cseq ?? "0", ...(type && { "Content-Type": type }) };
          const reply = writeRtspMessage(`${protocol} ${status} ${status === 200 ? "OK" : "Refused"}`, headers, body);
          socket.write(sealed?.seal(reply) ?? reply);
          if (!sessionKey) continue;
          // Comes after the write on purpose: the reply that completes the pairing still goes out
          // as before, and only later ones are sealed with the new keys.
          const { read, write } = channelKeys(sessionKey, "Control");
          sealed = new SealedChannel(read, write);
        }
      } catch {
        // Bytes that can't be opened or read end the connection, and its "close" event then lets
        // the visitor go.
        socket.destroy();
      }
    });
    socket.once("close", () => visitor.leave());
  };

  const server = listener(sockets, serve);
  server.listen(0);
  await once(server, "listening");
  const conceal = announce({
    type: "_airplay._tcp.local",
    name: screen.name,
    port: (server.address() as AddressInfo).port,
    facts: { deviceid: deviceId, features, flags: "0x4", model: info.model, pk: key.toString("hex") },
  });
  // Conceals first, so that nobody is sent to a closing port. The sockets are destroyed because
  // the server's "close" event waits for open connections.
  return async () => {
    conceal();
    for (const socket of sockets) socket.destroy();
    server.close();
    await once(server, "close");
  };
}

/** One sender, from its first question on. */
class Visitor {
  readonly #screen: Screen;
  readonly #info: Record<string, unknown>;
  readonly #events = new Set<Socket>();
  #pairing: SrpServer | null = null;
  #isPaired = false;
  #eventKeys: ReturnType<typeof channelKeys> | null = null;
  #eventServer: Server | null = null;
  #showing: Showing | null = null;

  constructor(screen: Screen, info: Record<string, unknown>) {
    this.#screen = screen;
    this.#info = info;
  }

  async answer({ firstLine, body }: RtspMessage): Promise<Reply> {
    const [method = "", target = ""] = firstLine.split(" ");
    // The base only makes a bare path such as "/rate?value=1" parse; its host is never used.
    const { pathname, searchParams } = new URL(target, "rtsp://receiver");
    if (pathname === "/info") return list(this.#info);
    if (pathname === "/pair-setup") return this.#pair(readTlv8(body));
    if (!this.#isPaired) return { status: 470 };
    if (method === "SETUP") return list({ eventPort: await this.#openEvents(), timingPort: 0 });
    if (method === "RECORD" || pathname === "/feedback") return ok;
    if (method === "GET_PARAMETER") return this.#tellVolume();
    if (method === "SET_PARAMETER") return this.#setVolume(String(body));
    if (pathname === "/play") return this.#play(readPropertyList(body) ?? {});
    if (pathname === "/playback-info") return list(this.#playbackInfo());
    // What follows steers a running film, so without one even an unknown path gets 455 rather than
    // 404.
    if (!this.#showing) return { status: 455 };
    if (pathname === "/rate") {
      // "value=1" plays and "value=0" pauses; a missing value counts as 0 and pauses too.
      if (Number(searchParams.get("value")) > 0) this.#showing.play();
      else this.#showing.pause();
    } else if (pathname === "/scrub") this.#showing.seek(Number(searchParams.get("position")) * 1000);
    else if (pathname === "/stop") this.#stop();
    else return { status: 404 };
    return ok;
  }

  leave(): void {
    this.#stop();
    for (const socket of this.#events) socket.destroy();
    this.#eventServer?.close();
  }

  /**
   * Pairing takes two rounds. State 1 starts a fresh exchange and gets the salt and public key
   * back as state 2; any other state is taken for the sender's proof and answered as state 4.
   */
  #pair(entries: Map<number, Buffer>): Reply {
    const step = entries.get(pairingEntry.state)?.[0];
    const reply = (state: number, ...rest: Parameters<typeof writeTlv8>[0]): Reply => ({
      status: 200,
      type: "application/octet-stream",
      body: writeTlv8([[pairingEntry.state, Uint8Array.of(state)], ...rest]),
    });
    if (step === 1) {
      this.#pairing = new SrpServer(codeForEverybody);
      const { salt, publicKey } = this.#pairing;
      return reply(2, [pairingEntry.salt, salt], [pairingEntry.publicKey, publicKey]);
    }
    const clientKey = entries.get(pairingEntry.publicKey);
    // Stays empty without a client key or without a first round, and then ends in the same refusal
    // as a wrong proof.
    const secrets = clientKey && this.#pairing?.answer(clientKey);
    if (!secrets || !sameProof(entries.get(pairingEntry.proof) ?? Buffer.alloc(0), secrets.proof)) {
      // The refusal travels in the body; the status remains 200.
      return reply(4, [pairingEntry.error, Uint8Array.of(wrongCode)]);
    }
    this.#isPaired = true;
    this.#eventKeys = channelKeys(secrets.sessionKey, "Events");
    return { ...reply(4, [pairingEntry.proof, secrets.expectedProof]), sessionKey: secrets.sessionKey };
  }

  /** Tells the sender something at once, as receivers do, and hangs up when it doesn't understand. */
  async #openEvents(): Promise<number> {
    // SETUP is refused before pairing, and pairing sets these keys, so they exist here.
    const { read, write } = this.#eventKeys!;
    this.#eventServer ??= listener(this.#events, (socket) => {
      // The keys are swapped compared with the control channel, since on this connection the
      // receiver is the one that sends requests.
      const sealed = new SealedChannel(write, read);
      socket.on("data", (bytes) => {
        try {
          // The answers' content is dropped; opening them only shows whether they were sealed with
          // the right keys.
          sealed.open(bytes);
        } catch {
          socket.destroy();
        }
      });
      const event = writePropertyList({ type: "updateInfo" });
      socket.write(sealed.seal(writeRtspMessage("POST /command RTSP/1.0", { CSeq: 1 }, event)));
    });
    this.#eventServer.listen(0);
    await once(this.#eventServer, "listening");
    return (this.#eventServer.address() as AddressInfo).port;
  }

  #play(request: Record<string, unknown>): Reply {
    const url = String(request["Content-Location"] ?? "");
    if (!/^https?:/.test(url)) return { status: 400 };
    // The type is judged by the path alone, so "/film.m3u8?part=1" still counts as HLS; whatever
    // doesn't end in ".m3u8" is taken for MP4.
    this.#showing = this.#screen.show(
      {
        url,
        mimeType: new URL(url).pathname.endsWith(".m3u8") ? "application/vnd.apple.mpegurl" : "video/mp4",
        title: "AirPlay",
        line: "",
        positionMs: Number(request["Start-Position-Seconds"] ?? 0) * 1000,
        subtitle: null,
        showsOwnSubtitles: true,
        readsAs: "device",
      },
      {
        onStatus: () => {},
        // When something else takes the screen, later "/rate" or "/stop" requests from this sender
        // must not reach it.
        onReplaced: () => {
          this.#showing = null;
        },
      },
    );
    return ok;
  }

  #playbackInfo(): Record<string, unknown> {
    // Without a film the playback counts as ended. The position is then undefined, but that case
    // returns before it is used.
    const { playback, positionMs, durationMs } = this.#showing?.status ?? { playback: "ended" };
    if (playback === "failed") return { error: { code: -1 } };
    if (playback === "ended" || playback === "loading") return { readyToPlay: false };
    return {
      readyToPlay: true,
      position: positionMs! / 1000,
      duration: (durationMs ?? 0) / 1000,
      rate: playback === "paused" ? 0 : 1,
      playbackBufferEmpty: playback === "buffering",
      playbackLikelyToKeepUp: playback !== "buffering",
    };
  }

  #tellVolume(): Reply {
    // Maps the level from 0 to 1 onto -30 to 0 decibels: 0.5 is told as -15.000000.
    const decibels = (this.#screen.volume.level - 1) * 30;
    return { status: 200, type: "text/parameters", body: Buffer.from(`volume: ${decibels.toFixed(6)}\r\n`) };
  }

  #setVolume(parameters: string): Reply {
    // A missing or malformed volume line gives NaN, which is refused below.
    const decibels = Number(/^volume:\s*(-?[\d.]+)/m.exec(parameters)?.[1]);
    if (Number.isNaN(decibels)) return { status: 400 };
    // The reverse of `#tellVolume`: -15 gives 0.5, and anything below -30 is held at 0. Setting a
    // volume also ends muting.
    this.#screen.setVolume({ level: Math.max(0, 1 + decibels / 30), muted: false });
    return ok;
  }

  #stop(): void {
    this.#showing?.close();
    this.#showing = null;
  }
}

/** The same at each start: senders remember it. */
function keyOf(id: string): Buffer {
  const kind = Buffer.from("302e020100300506032b657004220420", "hex");
  // The hash of the id serves as the 32 secret bytes behind the fixed prefix, so the same id gives
  // the same key pair.
  const secret = Buffer.concat([kind, createHash("sha256").update(id).digest()]);
  const publicKey = createPublicKey(createPrivateKey({ key: secret, format: "der", type: "pkcs8" }));
  // The export wraps the raw public key, which is its last 32 bytes.
  return publicKey.export({ type: "spki", format: "der" }).subarray(-32);
}

function list(values: Record<string, unknown>): Reply {
  return { status: 200, type: propertyListType, body: writePropertyList(values) };
}

function listener(sockets: Set<Socket>, serve: (socket: Socket) => void): Server {
  return createServer((socket) => {
    // Connections from other machines are dropped before anything is read from them.
    if (!isOwnAddress(socket.remoteAddress)) return void socket.destroy();
    sockets.add(socket);
    // Without a listener an "error" event would be thrown and end the process; "close" follows it
    // and does the tidying.
    socket.on("error", () => {});
    socket.once("close", () => sockets.delete(socket));
    serve(socket);
  });
}
