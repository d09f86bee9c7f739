/*
 * Brings up the app's services on a test platform, in the order of the real start: the core, its
 * stored resources, then initializeGlobals(). The platform is set first because the later steps
 * reach it through a global. The registry and the platform are shared by the whole process, so one
 * run has to be closed before the next one starts.
 */
import { type CoreHandlers, createCore } from "../../../host/core/core.ts";
import { createStore } from "../../../host/core/store/index.ts";
import { appCoreSignalHandlers, askCore, startNativeCore } from "../../core_bridge/index.ts";
import { Navigator } from "../../navigation/navigator.ts";
import { setPlatform } from "../../platform/index.ts";
import { createTestPlatform, type TestPlatform } from "../../platform/testing/index.ts";
import { find, put, removeAll } from "../../services/registry.ts";
import { setLogSink } from "../../shared/log.ts";
import { laterServices } from "../later_services/services_on_demand.ts";
import { initializeGlobals } from "../startup/services.ts";

export interface RunningServices {
  readonly device: TestPlatform;
  close(): Promise<void>;
}

interface StartOptions {
  readonly isTv?: boolean;
  /** Of the core, beside those of the store. */
  readonly handlers?: Partial<CoreHandlers>;
}

/** The application's services as after a start, with a real store, and no view. */
export async function startServices({ isTv = false, handlers }: StartOptions = {}): Promise<RunningServices> {
  setLogSink(null);
  const store = createStore();
  // The caller's handlers are spread last and so replace those of the store with the same name.
  const core = createCore({ ...store.handlers, ...handlers } as CoreHandlers, store.close);
  const device = await createTestPlatform({ core });
  setPlatform(device.platform);
  await startNativeCore(appCoreSignalHandlers());
  const path = device.platform.directories.support;
  await askCore("GetResourcesReq", { path, deviceParameter: 35, fixedParameter: 70 }, "GetResourcesResp");
  await initializeGlobals(isTv);
  await laterServices();
  put("navigator", new Navigator(device.platform.history));
  return {
    device,
    async close() {
      // The flush needs the box in the registry and a running core, so it comes before both are
      // taken down.
      await find("persistentBox").flush();
      removeAll();
      await core.close();
      await device.close();
      setPlatform(null);
    },
  };
}
