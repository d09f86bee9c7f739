/*
 * Carries out the application's commands for the gateway and answers the HTTP requests of
 * receivers. `expose` opens a source as a `GatewaySession`, whose id is the first folder of its
 * address and leads later requests to it. `sessions` and `pages` are filled and emptied together,
 * and a session ends through `release`, be it by command, expiry, a failed start or the end of the
 * gateway. What happens without a command, such as a refusal by the origin, is told to the page
 * that steers the session. Failures of commands and requests alike go through `gatewayFailureOf`.
 */
import type { IncomingMessage, ServerResponse } from "node:http";
import { readHls } from "../../../src/shared/hls/read_hls.ts";
import { jsonMapOrEmpty } from "../../../src/shared/json/json_in_text.ts";
import { type JsonObject, jsonText } from "../../../src/shared/json/ordered_json.ts";
import { listOrEmpty, textOr, textsOf } from "../../../src/shared/json/value_or_default.ts";
import type { ToCore } from "../../../src/shared/messages/index.ts";
import { createMediaService, MediaFault } from "../../media/index.ts";
import { OriginConnections } from "../../media/relay/origin_request.ts";
import { answerFault } from "../../media/relay/relay.ts";
import type { CoreConnection, CoreHandlers } from "../core.ts";
import { CookieSessions } from "./cookie_sessions.ts";
import type { SegmentFormats } from "./exposed_film.ts";
import type { OtherPlaces } from "./film_parts.ts";
import { GatewayFailure, gatewayFailureOf } from "./gateway_failure.ts";
import { GatewaySession } from "./gateway_session.ts";
import { tracksOfMaster } from "./hls/master_playlist.ts";
import { LanServer } from "./lan_server.ts";
import { lookAt, openLocalFilm, openRemoteFilm, readPlaylistsOf, segmentFormats } from "./open_film.ts";
import type { OriginAccess } from "./origin.ts";
import { readFirstSegment } from "./segment_formats.ts";
import { type FileAccess, readSourceArgs, readTrackChoice, resolveFile, type SourceArgs } from "./source_args.ts";

interface CastGatewayOptions extends FileAccess {
  /** Keeps what is streamed at this address, until the answered function is called. */
  holdStream(url: string): () => void;
  /** No receiver has asked for anything for long, and nobody has ended the last session. */
  onExpiry?(): void;
  log(line: string): void;
}

export interface CastGateway {
  readonly handlers: Pick<CoreHandlers, "CastGatewayCommand">;
  close(): Promise<void>;
}

/** The application gives up a little later. */
const commandLimitMs = 32_000;

/**
 * What it returns becomes the payload of the answer, and what it throws the error code and
 * message. `signal` aborts at the time limit.
 */
type Command = (args: JsonObject, page: CoreConnection, signal: AbortSignal) => Promise<JsonObject>;

/** Passes films on to receivers in the network that can't read them themselves. */
export function createCastGateway({ log, holdStream, onExpiry, ...files }: CastGatewayOptions): CastGateway {
  const sessions = new Map<string, GatewaySession>();
  const cookieSessions = new CookieSessions();
  const connections = new OriginConnections();
  // Has an entry only while a part is being passed on: `passOnParts` sets it before serving and
  // deletes it afterwards.
  const otherPlaces: OtherPlaces = new Map();
  /** The page that steers each session. */
  const pages = new Map<string, CoreConnection>();
  const media = createMediaService({
    // Paths are checked when a session begins, and only sessions register any
    allowFile: () => true,
    log,
    // Called when an origin refuses. For a token with an entry it can last as long as the wait for
    // a renewal; for others the answer is null at once, and the refusal stands.
    findOther: async ({ token }, status, signal) => (await otherPlaces.get(token)?.(status, signal)) ?? null,
  });
  const server = new LanServer((request, response) => void answer(request, response));

  const answer = async (request: IncomingMessage, response: ServerResponse) => {
    try {
      // `/abc/p0/s7.ts?x=1` gives the id `abc` and the path `p0/s7.ts`; the query is dropped.
      const [, id = "", ...path] = (request.url ?? "").split("?")[0]!.split("/");
      const session = sessions.get(id);
      if (session && request.method === "OPTIONS") return void response.writeHead(204).end();
      const isRead = request.method === "GET" || request.method === "HEAD";
      // Renderers ask for the folder of a film first, and hang while nothing comes
      if (session && isRead && (await session.serve(path.join("/"), request, response))) return;
      // An unknown session, another method and a path that the session doesn't have end alike, so
      // the answer doesn't tell which it was.
      throw new MediaFault("http_404");
    } catch (error) {
      // There is no status when the failure isn't an answer of the origin, for instance while the
      // film is not open yet.
      const { status } = gatewayFailureOf(error);
      answerFault(response, status === null ? new MediaFault("unreachable") : new MediaFault(`http_${status}`));
    }
  };

  const accessOf = ({ source, headers, cookieSession }: SourceArgs): OriginAccess => ({
    url: source,
    headers,
    cookies: cookieSessions.find(cookieSession),
    connections,
  });
  /** What nobody has asked for. */
  const tell = (sessionId: string, errorCode: string, message: string, facts: JsonObject = {}) => {
    // Request id 0 marks a message that answers no command. Without a page for the session nothing
    // is sent.
    const payloadJson = jsonText({ sessionId, ...facts });
    pages.get(sessionId)?.send("CastGatewayResponse", { requestId: 0n, ok: false, errorCode, message, payloadJson });
  };
  const release = async (id: string) => {
    const session = sessions.get(id);
    if (!session) return;
    // Comes before anything is awaited: a second call then finds nothing to do, and new requests
    // get a 404 while the rest is cleared away.
    sessions.delete(id);
    pages.delete(id);
    session.close();
    await media.releaseOwner(id);
    // Counted after the wait, so a session that began meanwhile keeps the server open.
    if (sessions.size === 0) await server.close();
  };

  const commands: Readonly<Record<string, Command>> = {
    async expose(args, page, signal) {
      const source = readSourceArgs(args);
      const localResources = new Map<string, string>();
      for (const [key, name] of Object.entries(textsOf(args.localResources))) {
        // Done before there is a session, so that a name which can't be resolved leaves nothing to
        // release.
        localResources.set(key, await resolveFile(name, files));
      }
      const session: GatewaySession = new GatewaySession(accessOf(source), {
        // Fields that the renewal leaves out have the values given to `expose`.
        readRenewal: (renewal) => readSourceArgs({ ...args, ...renewal }),
        async onExpiry() {
          // Must come before the release, which forgets the page.
          tell(session.id, "sessionExpired", "No receiver has asked for this source for long.");
          await release(session.id);
          // Means the option of the gateway, not this method. It is called only when no other
          // session is left.
          if (sessions.size === 0) onExpiry?.();
        },
        localResources,
        remoteSubtitles: new Set(listOrEmpty(args.remoteSubtitles).map((address) => textOr(address, ""))),
        subtitleLanguages: textsOf(args.subtitleLanguages),
        // The page has 15 seconds to send `renew`; until then the refused requests wait in the
        // session.
        onRefusal(statusCode) {
          tell(session.id, "originAuthorizationFailed", "The source no longer allows this address.", { statusCode });
        },
      });
      // Registered before the film is open, because `release` finds sessions only here and has to
      // clear up when opening fails.
      sessions.set(session.id, session);
      pages.set(session.id, page);
      // The hold begins at once, and the function that ends it runs when the session closes.
      if (source.kind === "torrentProxy") session.closed.addEventListener("abort", holdStream(source.source));
      try {
        const isForGoogleCast = args.inspectHls === true;
        const options = {
          media,
          otherPlaces,
          choice: readTrackChoice(args),
          formats: isForGoogleCast ? formatsIn(args) : null,
          signal,
        };
        session.film =
          source.kind === "remote"
            ? await openRemoteFilm(session, source, options)
            : await openLocalFilm(session, source, { media, files, isForGoogleCast, signal });
        const origin = await server.originFor(textOr(args.receiverAddress, ""));
        // After the time limit the application no longer waits for this answer and would never
        // learn the session id, so the session is released below.
        signal.throwIfAborted();
        const resourceBaseUrl = `${origin}/${session.id}`;
        // Of these, a type that is null and formats that are "" are left out of the answer.
        const { fileName, mimeType, formats } = session.film;
        return {
          sessionId: session.id,
          url: `${resourceBaseUrl}/${fileName}`,
          resourceBaseUrl,
          ...(mimeType && { gatewayMimeType: mimeType }),
          ...(formats.hlsSegmentFormat && { hlsSegmentFormat: formats.hlsSegmentFormat }),
          ...(formats.hlsVideoSegmentFormat && { hlsVideoSegmentFormat: formats.hlsVideoSegmentFormat }),
        };
      } catch (error) {
        await release(session.id);
        throw error;
      }
    },

    async inspectHlsTracks(args, _, signal) {
      const source = readSourceArgs(args);
      const access = accessOf(source);
      const found = await lookAt(access, source, signal);
      // Tracks are listed for HLS alone; for other sources the payload is an empty object.
      if (found.kind !== "hls") return {};
      const reader = readPlaylistsOf(access, signal);
      // The tracks are worth an answer even when the formats can't be found out.
      const formats = await segmentFormats(found.root, formatsIn(args), reader).catch(() => ({}));
      const playlist = readHls(found.root.text, found.root.url);
      return {
        audioTracks: tracksOfMaster(playlist, "AUDIO"),
        subtitleTracks: tracksOfMaster(playlist, "SUBTITLES"),
        ...formats,
      };
    },

    async preflight(args, _, signal) {
      const source = readSourceArgs(args);
      const access = accessOf(source);
      // A source that can't be read fails here, and the failure is the result of the check.
      const found = await lookAt(access, source, signal);
      // A playlist may still be there when its film no longer is
      if (found.kind === "hls") await readFirstSegment(found.root, readPlaylistsOf(access, signal));
      return {};
    },

    /** By another page than the one that exposed the source. */
    async adopt(args, page) {
      const id = textOr(args.sessionId, "");
      const session = sessions.get(id);
      if (!session) throw new GatewayFailure("unknownSession", "This source is no longer passed on.");
      // From now on refusals and expiry are told to this page, and the former one hears no more of
      // them. The longer idle limit of a steered session holds again.
      pages.set(id, page);
      session.isSteered = true;
      return {};
    },

    /** The receiver may play on by itself. */
    async leave(args) {
      const session = sessions.get(textOr(args.sessionId, ""));
      // Shortens the idle limit from 24 hours to 30 minutes, counted from now. A session that has
      // already ended is no failure.
      if (session) session.isSteered = false;
      return {};
    },

    async renew(args) {
      const session = sessions.get(textOr(args.sessionId, ""));
      if (!session) throw new GatewayFailure("unknownSession", "This source is no longer passed on.");
      // A renewal that didn't work is still an answer with `ok`: "failed" or "incompatible: other
      // playlists" stands in `status`.
      return { status: await session.renew(args) };
    },

    async release(args) {
      await release(textOr(args.sessionId, ""));
      return {};
    },
  };

  return {
    handlers: {
      async CastGatewayCommand(message, page) {
        page.send("CastGatewayResponse", await carryOut(commands, message, page));
      },
    },
    async close() {
      // Sessions go first, so that open responses end and their registrations are released before
      // the media service closes. The keys are copied because `release` deletes from the map.
      await Promise.all([...sessions.keys()].map(release));
      // Needed when there was no session, as then no release has closed the server.
      await server.close();
      await media.close();
      connections.close();
    },
  };
}

async function carryOut(
  commands: Readonly<Record<string, Command>>,
  { requestId, command, argsJson }: ToCore["CastGatewayCommand"],
  page: CoreConnection,
) {
  const answer = { requestId, ok: true, errorCode: "", message: "", payloadJson: "" };
  try {
    // Looks at own properties only, so `toString` is an unknown command and not an inherited
    // function.
    const run = Object.hasOwn(commands, command) ? commands[command]! : null;
    if (!run) throw new GatewayFailure("badCommand", "This command is not known.");
    const result = await run(jsonMapOrEmpty(argsJson), page, AbortSignal.timeout(commandLimitMs));
    return { ...answer, payloadJson: jsonText(result) };
  } catch (error) {
    // Errors of other kinds get a code here too, so the page receives an answer to each request
    // id.
    const { code, message } = gatewayFailureOf(error);
    return { ...answer, ok: false, errorCode: code, message };
  }
}

/**
 * Reads what the application already knows of the formats, for `expose` and `inspectHlsTracks`
 * alike.
 */
function formatsIn(args: JsonObject): SegmentFormats {
  return {
    hlsSegmentFormat: textOr(args.hlsSegmentFormat, ""),
    hlsVideoSegmentFormat: textOr(args.hlsVideoSegmentFormat, ""),
  };
}
