import type { FromCore, ToCore } from "../../../src/shared/messages/index.ts";
import type { FilmStream } from "../../web/films_first.ts";

/** What the process of the torrents answers for. */
export type TorrentRequests = Pick<
  ToCore,
  | "StartTorrentSignal"
  | "StopTorrentSignal"
  | "PrepareTorrentEngineSwitchSignal"
  | "StartBackgroundTorrentDownloadSignal"
  | "StopBackgroundTorrentDownloadSignal"
>;

export type TorrentAnswers = Pick<
  FromCore,
  | "TorrentStatusSignal"
  | "TorrentSubtitleSignal"
  | "TorrentDownloadStatusSignal"
  | "TorrentErrorSignal"
  | "TorrentMetadataSignal"
>;

type Named<T> = { [K in keyof T]: { readonly name: K; readonly message: T[K] } }[keyof T];

/** `page` tells pages apart, whose ids are their own. Paths are checked and real. */
export type TorrentRequest = { readonly page: number } & Named<TorrentRequests>;

export type ToTorrents =
  | TorrentRequest
  | { readonly page: number; readonly name: "gone" }
  /** How many more read the stream at this address, whether its page is there or not. */
  | { readonly name: "readers"; readonly url: string; readonly change: 1 | -1 };

export type FromTorrents =
  | ({ readonly page: number } & Named<TorrentAnswers>)
  /** Null: there is none any more. */
  | { readonly name: "film"; readonly film: FilmStream | null };
