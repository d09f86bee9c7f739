import { pathOfFileAddress } from "../../../src/shared/file_address.ts";
import { type LineWatch, steadyLine } from "../../../src/shared/line_watch.ts";
import type { PeerScope } from "../../media/relay/guarded_connections.ts";
import { FilmsFirst } from "../../web/films_first.ts";
import type { CoreConnection, CoreHandlers } from "../core.ts";
import type { TorrentRequest, TorrentRequests } from "./messages.ts";
import { TorrentProcess } from "./torrent_process.ts";

export interface TorrentsOptions {
  readonly peers: PeerScope;
  /** The real path behind one from the page. Refuses what the page may not use. */
  resolvePath(path: string): Promise<string>;
  /** The folder behind the number that a download has in place of a path; null when there is none. */
  pathOfHandle(handle: number): string | null;
  /** Default: one that never goes. */
  readonly line?: LineWatch;
  /** Default: there are none. */
  readonly films?: FilmsFirst;
  log(line: string): void;
}

export interface Torrents {
  readonly handlers: Pick<CoreHandlers, keyof TorrentRequests>;
  /** Keeps the stream at this address when its page goes, until the answered function is called once. */
  hold(url: string): () => void;
  /** The process at work, for measurements. */
  readonly pid: number | undefined;
  close(): Promise<void>;
}

/** Plays and downloads torrents, in a process of its own that starts when it is needed. */
export function createTorrents({
  peers,
  resolvePath,
  pathOfHandle,
  line = steadyLine,
  films = new FilmsFirst(),
  log,
}: TorrentsOptions): Torrents {
  const process = new TorrentProcess({ peers, line, films, log });
  const pages = new WeakMap<CoreConnection, number>();
  let lastPage = 0;
  /** Checking a path takes a moment, and requests must not overtake each other. */
  let order: Promise<unknown> = Promise.resolve();

  const pageOf = (connection: CoreConnection) => {
    const known = pages.get(connection);
    if (known !== undefined) return known;
    const page = ++lastPage;
    pages.set(connection, page);
    process.addPage(page, connection);
    return page;
  };
  const resolveIfGiven = async (path: string) => (path === "" ? "" : resolvePath(path));
  const resolveSource = async (source: string) =>
    /^magnet:/i.test(source.trim()) ? source.trim() : resolvePath(pathOfFileAddress(source));
  /** Files go into a folder of the user in the same way as into any other. */
  const folderOf = async (number: number | undefined, path: string) => {
    if (number === undefined || number < 0) return resolveIfGiven(path);
    const folder = pathOfHandle(number);
    if (folder === null) throw new Error("The folder for the download is not open.");
    return folder;
  };

  /** Hands a request on when its paths have been checked; `id` is the one to answer under. */
  const pass = (
    connection: CoreConnection,
    id: number,
    request: () => Promise<DistributiveOmit<TorrentRequest, "page">>,
  ) => {
    const page = pageOf(connection);
    const turn = order.then(async () => {
      try {
        process.send({ page, ...(await request()) } as TorrentRequest);
      } catch (error) {
        connection.send("TorrentErrorSignal", { id, message: (error as Error).message });
      }
    });
    order = turn;
    return turn;
  };

  return {
    handlers: {
      StartTorrentSignal: (message, connection) =>
        pass(connection, message.sessionId, async () => {
          const { source, cacheDir, completeDir, safFd } = message;
          const paths = {
            source: await resolveSource(source),
            cacheDir: await resolvePath(cacheDir),
            completeDir: await folderOf(safFd, completeDir),
          };
          return { name: "StartTorrentSignal", message: { ...message, ...paths } };
        }),
      StopTorrentSignal: (message, connection) =>
        pass(connection, message.sessionId, async () => ({ name: "StopTorrentSignal", message })),
      PrepareTorrentEngineSwitchSignal: (message, connection) =>
        pass(connection, message.sessionId, async () => ({
          name: "PrepareTorrentEngineSwitchSignal",
          message,
        })),
      StartBackgroundTorrentDownloadSignal: (message, connection) =>
        pass(connection, message.requestId, async () => {
          const { source, workDir, outputDir, safFds } = message;
          const paths = {
            source: await resolveSource(source),
            workDir: await resolvePath(workDir),
            outputDir: await folderOf(safFds[0], outputDir),
          };
          return { name: "StartBackgroundTorrentDownloadSignal", message: { ...message, ...paths } };
        }),
      StopBackgroundTorrentDownloadSignal: (message, connection) =>
        pass(connection, 0, async () => ({
          name: "StopBackgroundTorrentDownloadSignal",
          message,
        })),
    },
    hold: (url) => process.hold(url),
    get pid() {
      return process.pid;
    },
    close: () => process.close(),
  };
}

type DistributiveOmit<T, K extends PropertyKey> = T extends unknown ? Omit<T, K> : never;
