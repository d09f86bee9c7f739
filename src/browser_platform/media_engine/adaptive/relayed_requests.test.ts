import type shaka from "shaka-player/dist/shaka-player.compiled-es2021.js";
import { expect, test, vi } from "vitest";
import type { SourceDescription } from "../../../shared/media_service/index.ts";
import type { MediaServiceClient } from "../media_service_client.ts";
import { relayRequests } from "./relayed_requests.ts";

test("a request that is repeated after a failure asks its origin again, not the host's own address", async () => {
  vi.stubGlobal("location", { origin: "http://host.test" });
  const asked: string[] = [];
  const service = {
    call: async (_method: string, { source }: { source: SourceDescription }) => {
      asked.push(source.url);
      return { path: `/media/${asked.length}/source` };
    },
  } as unknown as MediaServiceClient;
  const filters: shaka.extern.RequestFilter[] = [];
  const networking = {
    registerRequestFilter: (filter: shaka.extern.RequestFilter) => filters.push(filter),
    registerResponseFilter() {},
  } as unknown as shaka.net.NetworkingEngine;
  relayRequests(
    networking,
    { MANIFEST: 0, LICENSE: 2 },
    { service, owner: "medium", kind: "network", headers: () => ({}), licenceHeaders: {} },
  );

  // Type 1 is neither of the two types given above, so the request takes the medium's own headers.
  const request = { uris: ["https://films.test/1.m4s"] } as shaka.extern.Request;
  await filters[0]!(1, request);
  await filters[0]!(1, request);
  expect(asked).toEqual(["https://films.test/1.m4s", "https://films.test/1.m4s"]);
  expect(request.uris).toEqual(["http://host.test/media/2/source"]);
  vi.unstubAllGlobals();
});
