import { channelNames } from "../../shared/channel_names.ts";
import type { ChannelPeer } from "../../shared/host_protocol/index.ts";
import type { MediaCalls, OriginRefusal, SourceDescription } from "../../shared/media_service/index.ts";

/** The host's media service, as the players in the page use it. */
export type MediaServiceClient = {
  call<K extends keyof MediaCalls>(method: K, args: MediaCalls[K]["args"]): Promise<MediaCalls[K]["result"]>;
  onRefusal(listener: (refusal: OriginRefusal) => void): () => void;
};

export function createMediaServiceClient(peer: ChannelPeer): MediaServiceClient {
  return {
    call: (method, args) => peer.call(channelNames.media, method, args) as never,
    onRefusal: (listener) => peer.listen(channelNames.media, { data: (value) => listener(value as OriginRefusal) }),
  };
}

export function sourceKind(url: string): SourceDescription["kind"] {
  return /^https?:/i.test(url) ? "network" : "file";
}
