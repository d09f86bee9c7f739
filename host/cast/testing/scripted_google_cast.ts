/*
 * Plays a Google Cast receiver on the loopback address, over TLS. Messages read from a socket go
 * to `answer`, which notes the command and replies through `send`, either as scripted or with the
 * usual status. The connections share one set of sockets and one `told` list, so whatever is sent
 * goes to all that are open.
 */
import { once } from "node:events";
import type { AddressInfo } from "node:net";
import { createServer, type TLSSocket } from "node:tls";
import { makeOwnCertificate } from "../../../sample/receivers/google_cast/own_certificate.ts";
import { encodeGoogleCastMessage, GoogleCastMessageReader } from "../../../src/shared/cast/google_cast_message.ts";

type Json = Record<string, unknown>;

export interface ScriptedGoogleCast {
  readonly port: number;
  /** The types of what it was told, heartbeats and questions left out. */
  readonly told: string[];
  /** Says something without being asked. */
  say(data: Json): void;
  /** Writes bytes of no protocol. */
  write(bytes: Uint8Array): void;
  /** Ends its connections, and listens no more. */
  close(): Promise<void>;
}

export const certificate = makeOwnCertificate("receiver");

const application = { appId: "CC1AD845", sessionId: "session", transportId: "player" };

/** A receiver that runs its player and answers as `answers` says by the type of the command, else with its status. */
export async function startScriptedGoogleCast(
  answers: Readonly<Record<string, (data: Json) => Json | null>> = {},
  { port = 0, identity = certificate, films = [] as readonly Json[] } = {},
): Promise<ScriptedGoogleCast> {
  const sockets = new Set<TLSSocket>();
  const told: string[] = [];
  const send = (source: string, namespace: string, data: Json) => {
    const message = { source, destination: "sender-0", namespace: `urn:x-cast:com.google.cast.${namespace}` };
    for (const socket of sockets) socket.write(encodeGoogleCastMessage({ ...message, text: JSON.stringify(data) }));
  };
  const answer = (destination: string, data: Json) => {
    const { type, requestId } = data;
    // PING gets no PONG, so a ReceiverConnection that hears nothing else for more than 13 seconds
    // drops the connection.
    if (type === "PING" || type === "CONNECT" || type === "CLOSE") return;
    if (type !== "GET_STATUS") told.push(String(type));
    const isPlayer = destination === application.transportId;
    const usual = isPlayer
      ? { type: "MEDIA_STATUS", status: films }
      : { type: "RECEIVER_STATUS", status: { applications: [application] } };
    const own = answers[String(type)];
    // A script that returns null leaves the request unanswered, so that it can run into its time
    // limit.
    const content = own ? own(data) : usual;
    // The request's own id goes last and replaces one from the script, since the caller finds its
    // answer by it.
    if (content) send(destination, isPlayer ? "media" : "receiver", { ...content, requestId });
  };
  const server = createServer(identity, (socket) => {
    const reader = new GoogleCastMessageReader();
    sockets.add(socket);
    // Without a listener, an error on a socket would be thrown and end the process.
    socket.on("error", () => {});
    socket.on("close", () => sockets.delete(socket));
    socket.on("data", (bytes) => {
      for (const { destination, text } of reader.read(bytes)) answer(destination, JSON.parse(text!));
    });
  });
  server.on("tlsClientError", () => {});
  server.listen(port, "127.0.0.1");
  // With port 0 the system picks one, which is known only once the server listens.
  await once(server, "listening");
  return {
    port: (server.address() as AddressInfo).port,
    told,
    say: (data) => send(application.transportId, "media", data),
    write(bytes) {
      for (const socket of sockets) socket.write(bytes);
    },
    async close() {
      const closed = once(server, "close");
      server.close();
      // The server's "close" event waits for open connections, so they have to be destroyed before
      // it is awaited.
      for (const socket of sockets) socket.destroy();
      await closed;
    },
  };
}
