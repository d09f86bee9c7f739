/*
 * Opens a store through the core, over a connection to the host. openBox joins connection, core
 * library and platform, starts the core and names the folder; favourites can ask only after that.
 */
import { connectToHost } from "../../src/browser_platform/connection.ts";
import { appCoreSignalHandlers, askCore, PersistentBox, startNativeCore } from "../../src/core_bridge/index.ts";
import { createCoreLibrary } from "../../src/platform/host_client/core_library.ts";
import { type Platform, setPlatform } from "../../src/platform/index.ts";
import type { CoreFrame } from "../../src/shared/host_protocol/index.ts";
import { ItemBox } from "../../src/shared/messages/index.ts";

/** Opens the store of the folder over a connection of its own. */
export async function openBox(path: string): Promise<PersistentBox> {
  // The connection wants its handler before the core exists, and the core brings its listener
  // later. The arrow below reads this variable for each frame, so frames reach whichever listener
  // is set by then; earlier ones are dropped.
  let onCore: (frame: CoreFrame) => void = () => {};
  const { peer } = await connectToHost({ onFault: console.error, onCore: (frame) => onCore(frame) });
  const core = createCoreLibrary({ peer, onCore: (listener) => (onCore = listener) });
  // Only core is there; any other part of the platform would be undefined.
  setPlatform({ core } as Partial<Platform> as Platform);
  await startNativeCore(appCoreSignalHandlers());
  const request = { path, deviceParameter: 35, fixedParameter: 70 };
  const { initialized } = await askCore("GetResourcesReq", request, "GetResourcesResp");
  if (!initialized) throw new Error("The store did not open");
  return new PersistentBox();
}

export async function favourites(): Promise<string[]> {
  return (await askCore("GetFavsReq", { selector: null }, "GetFavsRes")).items.map(({ title }) => title);
}

export function film(id: string, title: string): ItemBox {
  return ItemBox.make({ id, title, type: "movie", updatedAt: 0, idProvPairsSlug: "{}" });
}
