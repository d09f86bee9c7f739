/*
 * Runs a TLS server that speaks Google Cast and turns what senders ask for into calls on one
 * screen. Bytes from a socket become messages, and `take` passes them by namespace to
 * `answerReceiver` for the player as a whole or to `answerMedia` for the film in it. All senders
 * share `application` and `loaded`, so changes are broadcast as well as answered. A LAUNCH has to
 * come before a LOAD, since media messages count only when addressed to the running player.
 */
import { randomUUID } from "node:crypto";
import { once } from "node:events";
import type { AddressInfo } from "node:net";
import { createServer, type TLSSocket } from "node:tls";
import { namespaces, platformReceiver } from "../../../host/cast/google_cast/receiver_connection.ts";
import {
  encodeGoogleCastMessage,
  type GoogleCastMessage,
  GoogleCastMessageReader,
} from "../../../src/shared/cast/google_cast_message.ts";
import { announce, isOwnAddress } from "../own_machine.ts";
import type { FilmStatus } from "../screen/film.ts";
import type { Screen, Showing } from "../screen/screen.ts";
import { makeOwnCertificate } from "./own_certificate.ts";

type Json = Record<string, unknown>;

const { connection, heartbeat, receiver, media } = namespaces;
const playerApplication = "CC1AD845";
/** Pause, seek, volume and mute. */
const commands = 15;

/**
 * One LOAD and what became of it. It stays after the film has ended or was stopped, so that
 * senders can still read why; the next LOAD or `stopPlayer` takes it away.
 */
interface Loaded {
  readonly mediaSessionId: number;
  readonly media: Json;
  readonly showing: Showing;
  /**
   * The last one reported, kept to tell whether the next differs. What senders get is read from
   * `showing.status`.
   */
  status: FilmStatus;
  /** Why it has ended without the film's end. */
  idleReason: "CANCELLED" | "INTERRUPTED" | null;
}

/** A Google Cast receiver whose player is the screen. */
export async function startGoogleCastReceiver(screen: Screen, id: string): Promise<() => Promise<void>> {
  const sockets = new Set<TLSSocket>();
  // Null until a LAUNCH. Both ids are new at each launch, so messages to an earlier player match
  // nothing.
  let application: { sessionId: string; transportId: string } | null = null;
  let loaded: Loaded | null = null;
  let mediaSessions = 0;

  // Passes over a socket that can no longer be written to, so callers needn't check.
  const send = (socket: TLSSocket, source: string, destination: string, namespace: string, data: Json) => {
    const text = JSON.stringify(data);
    if (socket.writable) socket.write(encodeGoogleCastMessage({ source, destination, namespace, text }));
  };
  const broadcast = (source: string, namespace: string, data: Json) => {
    for (const socket of sockets) send(socket, source, "*", namespace, data);
  };

  // The request id of 0 is for broadcasts, which answer nobody; `take` puts the sender's own id
  // over it in answers.
  const receiverStatus = (requestId: unknown = 0) => ({
    type: "RECEIVER_STATUS",
    requestId,
    status: {
      volume: { ...screen.volume, controlType: "master", stepInterval: 0.05 },
      applications: application
        ? [
            {
              ...application,
              appId: playerApplication,
              displayName: "Player",
              isIdleScreen: false,
              statusText: String((loaded?.media.metadata as Json)?.title ?? ""),
              namespaces: [{ name: media }],
            },
          ]
        : [],
    },
  });
  const mediaStatus = (requestId: unknown = 0) => ({
    type: "MEDIA_STATUS",
    requestId,
    status: loaded ? [statusOf(loaded, screen)] : [],
  });

  // Does nothing without a player. The transport id is taken out before the state is cleared,
  // because CLOSE still goes out in the player's name.
  const stopPlayer = () => {
    if (!application) return;
    const { transportId } = application;
    loaded?.showing.close();
    loaded = null;
    application = null;
    broadcast(transportId, connection, { type: "CLOSE" });
  };

  const answerReceiver = (data: Json): Json => {
    if (data.type === "LAUNCH" && data.appId !== playerApplication)
      return { type: "LAUNCH_ERROR", reason: "NOT_FOUND" };
    // A second LAUNCH joins the running player and keeps its ids, so the film of another sender
    // goes on.
    if (data.type === "LAUNCH") application ??= { sessionId: randomUUID(), transportId: `player-${randomUUID()}` };
    else if (data.type === "STOP" && data.sessionId === application?.sessionId) stopPlayer();
    else if (data.type === "SET_VOLUME") screen.setVolume(data.volume as Json);
    else if (data.type !== "GET_STATUS") return { type: "INVALID_REQUEST", reason: "INVALID_COMMAND" };
    return receiverStatus();
  };

  // Shows a film at once but leaves the LOAD unanswered until the screen reports something other
  // than "loading". Seconds from the sender become milliseconds: a `currentTime` of 12.5 starts at
  // 12500.
  const load = (data: Json, answer: (data: Json) => void) => {
    const content = data.media as Json;
    const { title = "", subtitle = "" } = (content.metadata ?? {}) as Record<string, string>;
    const tracks = (content.tracks ?? []) as Record<string, unknown>[];
    // The first track that is among the active ones. With none found, the film gets no subtitle of
    // its own accord, and those inside it count only if the sender left `activeTrackIds` out.
    const track = tracks.find(({ trackId }) => (data.activeTrackIds as unknown[])?.includes(trackId));
    const transportId = application!.transportId;
    let answered = false;
    // The callbacks below compare this with `loaded` to know whether their film is still the
    // current one. They read `own`, so they must not run before `screen.show` has returned.
    const own: Loaded = {
      mediaSessionId: ++mediaSessions,
      media: content,
      status: { playback: "loading", positionMs: 0, durationMs: null },
      idleReason: null,
      showing: screen.show(
        {
          url: String(content.contentUrl ?? content.contentId),
          mimeType: String(content.contentType ?? ""),
          title,
          line: subtitle,
          positionMs: Number(data.currentTime ?? 0) * 1000,
          subtitle: track
            ? {
                url: String(track.trackContentId),
                mimeType: String(track.trackContentType),
                language: String(track.language),
              }
            : null,
          showsOwnSubtitles: data.activeTrackIds === undefined,
          readsAs: "page",
        },
        {
          onStatus(status) {
            // The page reports twice a second while a film is on, so a new position alone isn't
            // broadcast.
            const changed = status.playback !== own.status.playback || status.durationMs !== own.status.durationMs;
            own.status = status;
            if (loaded !== own || !changed) return;
            // The request is answered once: "loading", "buffering", "playing" gives MEDIA_STATUS
            // at "buffering" and only a broadcast at "playing". A film that fails first gives
            // LOAD_FAILED, while one that fails later is seen in the broadcast status.
            if (status.playback === "failed" && !answered) answer({ type: "LOAD_FAILED" });
            else if (!answered && status.playback !== "loading") answer(mediaStatus());
            answered ||= status.playback !== "loading";
            broadcast(transportId, media, mediaStatus());
          },
          onReplaced() {
            own.idleReason = "INTERRUPTED";
            if (loaded === own) broadcast(transportId, media, mediaStatus());
          },
        },
      ),
    };
    // Set only after `screen.show`, so a film replaced during that call is still the loaded one
    // and can broadcast that it was interrupted.
    loaded = own;
    broadcast(transportId, media, mediaStatus());
  };

  const answerMedia = (data: Json, answer: (data: Json) => void) => {
    if (data.type === "GET_STATUS") return answer(mediaStatus());
    if (data.type === "LOAD") return load(data, answer);
    // Commands other than GET_STATUS and LOAD must name the current session, so a late PAUSE for
    // the film before can't stop this one.
    if (!loaded || data.mediaSessionId !== loaded.mediaSessionId) {
      return answer({ type: "INVALID_REQUEST", reason: "INVALID_MEDIA_SESSION_ID" });
    }
    if (data.type === "PLAY") loaded.showing.play();
    else if (data.type === "PAUSE") loaded.showing.pause();
    else if (data.type === "SEEK") loaded.showing.seek(Number(data.currentTime) * 1000);
    else if (data.type === "STOP") {
      // Set before closing, so that a status sent from then on has the reason. The film stays in
      // `loaded` to be reported as idle.
      loaded.idleReason = "CANCELLED";
      loaded.showing.close();
    } else return answer({ type: "INVALID_REQUEST", reason: "INVALID_COMMAND" });
    // The player needs a moment to do it.
    setTimeout(() => answer(mediaStatus()), 100);
  };

  const take = (socket: TLSSocket, { source, destination, namespace, text }: GoogleCastMessage) => {
    const data = JSON.parse(text ?? "{}") as Json;
    // Goes back the way the message came, with source and destination swapped and the request id
    // that lets the sender match it.
    const answer = (content: Json) => {
      send(socket, destination, source, namespace, { ...content, requestId: data.requestId });
    };
    // Whatever fits no branch is dropped without an answer, such as media messages to a player
    // that has since been stopped.
    if (namespace === heartbeat && data.type === "PING") answer({ type: "PONG" });
    else if (namespace === receiver) {
      answer(answerReceiver(data));
      // The sender has its answer first, then everybody hears of the new state. GET_STATUS changes
      // nothing, so it stays between the two.
      if (data.type !== "GET_STATUS") broadcast(platformReceiver, receiver, receiverStatus());
    } else if (namespace === media && destination === application?.transportId) answerMedia(data, answer);
  };

  const server = createServer(makeOwnCertificate(id), (socket) => {
    if (!isOwnAddress(socket.remoteAddress)) return void socket.destroy();
    // One for each socket, since a chunk of the stream may end in the middle of a message.
    const reader = new GoogleCastMessageReader();
    sockets.add(socket);
    // An error without a listener would end the process. The "close" that follows removes the
    // socket.
    socket.on("error", () => {});
    socket.on("close", () => sockets.delete(socket));
    socket.on("data", (bytes) => {
      try {
        for (const message of reader.read(bytes)) take(socket, message);
      } catch {
        // A message that can't be read or handled costs its sender the connection, not the
        // process.
        socket.destroy();
      }
    });
  });
  server.on("tlsClientError", () => {});
  server.listen(0);
  // The system chooses the port, and it is known only from here on, so the announcement has to
  // wait.
  await once(server, "listening");
  screen.onVolume(() => broadcast(platformReceiver, receiver, receiverStatus()));
  const conceal = announce({
    type: "_googlecast._tcp.local",
    name: `Sample-${id}`,
    port: (server.address() as AddressInfo).port,
    facts: { id, fn: screen.name, md: "Sample receiver", ve: "05", ca: "4101", st: "0" },
  });
  return async () => {
    // The order matters: no new senders first, then CLOSE to those still connected, then their
    // sockets. The server's "close" comes only once no connection is left.
    conceal();
    stopPlayer();
    for (const socket of sockets) socket.destroy();
    server.close();
    await once(server, "close");
  };
}

/**
 * "ended" becomes IDLE with FINISHED, "failed" IDLE with ERROR, and "buffering" just BUFFERING. A
 * reason set here, such as CANCELLED, goes before the one from the playback. While loading, the
 * player is IDLE too, and `extendedStatus` tells the difference.
 */
function statusOf({ mediaSessionId, media: content, showing, idleReason }: Loaded, screen: Screen): Json {
  const { playback, positionMs, durationMs } = showing.status;
  const ends = { ended: "FINISHED", failed: "ERROR" }[playback as string];
  const isIdle = idleReason !== null || ends !== undefined || playback === "loading";
  return {
    mediaSessionId,
    playbackRate: 1,
    playerState: isIdle ? "IDLE" : playback.toUpperCase(),
    ...(isIdle && playback !== "loading" && { idleReason: idleReason ?? ends }),
    ...(playback === "loading" && idleReason === null && { extendedStatus: { playerState: "LOADING" } }),
    currentTime: positionMs / 1000,
    supportedMediaCommands: commands,
    volume: screen.volume,
    media: { ...content, ...(durationMs !== null && { duration: durationMs / 1000 }) },
  };
}
