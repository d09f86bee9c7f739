/*
 * Lets players reach the media service without naming its channel: calls go out and refusals come
 * in over `channelNames.media`, while the line watch is passed through as it is.
 */
import { channelNames } from "../../shared/channel_names.ts";
import type { Caller, PagePeer } from "../../shared/channels/index.ts";
import type { LineWatch } from "../../shared/line_watch.ts";
import type { MediaCalls, OriginRefusal, SourceDescription } from "../../shared/media_service/index.ts";

/** The host's media service, as the players in the page use it. */
export type MediaServiceClient = {
  readonly call: Caller<MediaCalls>;
  readonly line: LineWatch;
  onRefusal(listener: (refusal: OriginRefusal) => void): () => void;
};

export function createMediaServiceClient(peer: PagePeer, line: LineWatch): MediaServiceClient {
  return {
    line,
    call: (method, ...args) => peer.call(channelNames.media, method, ...args),
    onRefusal: (listener) => peer.listen(channelNames.media, { data: listener }),
  };
}

export function sourceKind(url: string): SourceDescription["kind"] {
  return /^https?:/i.test(url) ? "network" : "file";
}
