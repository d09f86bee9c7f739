/*
 * Sets up a platform whose core answers picture requests inside the page, then starts the bridge
 * on it and registers the storage and theme services. The platform has to be set before
 * startNativeCore runs. Requests arrive through send, and answers go back through the function
 * handed to prepare.
 */
import { appCoreSignalHandlers, type PersistentBox, startNativeCore } from "../../core_bridge/index.ts";
import { type Platform, setPlatform } from "../../platform/index.ts";
import { put } from "../../services/registry.ts";
import type { CoreFrame } from "../../shared/host_protocol/index.ts";
import { fromCore, toCore } from "../../shared/messages/index.ts";
import { ThemeService } from "../theme/theme_service.ts";
import { drawPicture } from "./drawn_pictures.ts";

/** What the kit needs around it, without a host: pictures are drawn here and nothing is stored. */
export async function startStandIns(): Promise<ThemeService> {
  // Does nothing until prepare replaces it, so send can call it without a check.
  let post: (message: CoreFrame) => void = () => {};
  const core = {
    prepare: (next: typeof post) => {
      post = next;
    },
    start: async () => {},
    stop: async () => {},
    send: async ({ name, payload }: CoreFrame) => {
      // Other messages are dropped without an answer.
      if (name !== "ImageRequest") return;
      const { id, url } = toCore.ImageRequest.fromBytes(payload);
      // Failure is mapped to an answer too, with the same id, so send doesn't reject and the
      // requester learns the reason.
      const answer = await drawPicture(url).then(
        (bytes) => ({ id, meta: "", bytes, error: null }),
        (error) => ({ id, meta: "", bytes: new Uint8Array(), error: String(error) }),
      );
      // Stays empty because the picture's bytes travel inside the payload.
      const binary = new Uint8Array();
      post({ name: "ImageResponse", payload: fromCore.ImageResponse.toBytes(answer), binary });
    },
  };
  setPlatform({ core, device: { locale: navigator.language } } as unknown as Platform);
  await startNativeCore(appCoreSignalHandlers());
  // Writing reports success but keeps nothing, and reading finds null.
  const box = { set: async () => true, get: async () => null, readProgress: async () => null };
  put("persistentBox", box as unknown as PersistentBox);
  return put("themeService", new ThemeService());
}
