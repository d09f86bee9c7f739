/*
 * Checks that `register` refuses an owner that is not a string with the code "invalid", and that
 * detaching the page and closing the service still go through afterwards.
 */
import { expect, test } from "vitest";
import { channelNames } from "../../src/shared/channel_names.ts";
import { connectPeers } from "../../src/shared/host_protocol/index.ts";
import { createMediaService } from "../media/index.ts";
import { FilmsFirst } from "../web/films_first.ts";
import { attachMediaChannel } from "./media.ts";

test("an owner that is no text is refused, and nothing is left to trip over when the page closes", async () => {
  const [page, host] = connectPeers({ onFault: () => {} }, { onFault: () => {} });
  const media = createMediaService({ allowFile: () => true, log: () => {} });
  const detach = attachMediaChannel(
    host,
    media,
    { stills: { still: async () => null }, films: new FilmsFirst() },
    async (path) => path,
  );
  const source = { kind: "network", url: "http://films.example/a.mp4" };
  // Joining this object to the page's prefix would throw, because its `toString` can't be called.
  // Had it been kept as an owner, the release on detach would throw as well.
  const register = { owner: { toString: 1 }, source, isMedium: false };
  await expect(page.call(channelNames.media, "register", register)).rejects.toMatchObject({ code: "invalid" });
  detach();
  await media.close();
});
