/*
 * Checks against a real local server that a playlist which starts well but doesn't end properly
 * fails with the message for an unreachable server.
 */
import { beforeAll, expect, test } from "vitest";
import { requestOrigin } from "../../../../host/channels/http/origin.ts";
import { listen } from "../../../../host/media/testing/served_media.ts";
import { createHttpClient } from "../../../platform/host_client/http_client.ts";
import { type Platform, setPlatform } from "../../../platform/index.ts";
import { createLimitedFetch } from "./fetch_limited.ts";

beforeAll(() => setPlatform({ device: { locale: "es" } } as Platform));

test.each(["breaks off", "never ends"])("a playlist that %s is a server that can't be reached", async (how) => {
  await using server = await listen((_, response) => {
    response.write("#EXTM3U\n");
    const more = setInterval(() => (how === "never ends" ? response.write("#\n") : response.destroy()), 20);
    response.once("close", () => clearInterval(more));
  });
  // The endless playlist sends something every 20 ms, so a pause of 200 ms doesn't come up; it is
  // ended by the limit on the whole answer, three times that, 600 ms.
  const fetchLimited = createLimitedFetch(createHttpClient(requestOrigin), {
    connectTimeoutMs: 5000,
    receiveTimeoutMs: 200,
  });
  await expect(fetchLimited(server.origin, {})).rejects.toThrow("No se puede conectar con el servidor.");
});
