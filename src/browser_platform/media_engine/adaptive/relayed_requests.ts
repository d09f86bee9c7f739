import type shaka from "shaka-player/dist/shaka-player.compiled-es2021.js";
import { withPlainNames } from "../../../shared/dash/plain_names.ts";
import type { SourceDescription } from "../../../shared/media_service/index.ts";
import { pageKeyHeaders } from "../../page_key.ts";
import type { MediaServiceClient } from "../media_service_client.ts";

export type StreamRequests = {
  service: MediaServiceClient;
  owner: string;
  /** The medium's own headers, asked for at each request: they change when its address is renewed. */
  headers: () => Readonly<Record<string, string>>;
  licenceHeaders: Readonly<Record<string, string>>;
  /** Only a playlist that is itself a file may name files. */
  kind: SourceDescription["kind"];
};

/** Playlists, segments, keys and licences come through the host, which may ask any origin and send any header. */
export function relayRequests(
  networking: shaka.net.NetworkingEngine,
  types: Pick<typeof shaka.net.NetworkingEngine.RequestType, "LICENSE" | "MANIFEST">,
  { service, owner, headers, licenceHeaders, kind }: StreamRequests,
): void {
  const addresses = new Map<string, string>();

  networking.registerRequestFilter(async (type, request) => {
    // A request that is repeated after a failure comes with the address that it was given here
    const address = addresses.get(request.uris[0]!) ?? request.uris[0]!;
    if (/^(data|blob):/i.test(address)) return;
    const isLicence = type === types.LICENSE;
    const isWeb = /^https?:/i.test(address);
    const source: SourceDescription = {
      url: address,
      kind: isWeb ? "network" : kind,
      headers: { ...(isLicence ? licenceHeaders : headers()) },
      ...(isLicence ? { contentHint: "licence" } : {}),
    };
    const { path } = await service.call("register", { owner, source, isMedium: false });
    const relayed = new URL(path, location.origin).href;
    addresses.set(relayed, address);
    request.uris = [relayed];
    if (isLicence) Object.assign(request.headers, pageKeyHeaders());
    request.allowCrossSiteCredentials = true;
  });

  // Relative addresses in a playlist start from where it really came from
  networking.registerResponseFilter((type, response) => {
    if (type === types.MANIFEST) response.data = readableManifest(response.data);
    const address = addresses.get(response.uri);
    if (address === undefined) return;
    addresses.delete(response.uri);
    response.uri = response.headers["x-final-address"] ?? address;
  });
}

/** The player knows the elements of a DASH manifest only by names without a prefix. */
function readableManifest(data: ArrayBuffer | ArrayBufferView): ArrayBuffer | ArrayBufferView {
  const text = new TextDecoder().decode(data);
  const plain = withPlainNames(text);
  return plain === text ? data : new TextEncoder().encode(plain);
}
