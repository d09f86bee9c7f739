import type { CastProtocol } from "../cast_protocols.ts";

/** Where outside services are, as the page may know it; "" when not set. */
export type PageSettings = {
  readonly tmdbImageUrl: string;
  readonly tmdbSiteUrl: string;
  readonly translationUrl: string;
  readonly videoSiteUrl: string;
  readonly videoPictureUrl: string;
  readonly filmaffinityUrl: string;
  readonly imdbUrl: string;
  readonly storeUrl: string;
  /** Sites whose results are torrents, beside those that the engine names. */
  readonly extraTorrentSiteIds: readonly string[];
  /** The kinds of receivers that films can be sent to. */
  readonly castProtocols: readonly CastProtocol[];
};

export type SettingCalls = {
  get: { args: null; result: PageSettings };
};
