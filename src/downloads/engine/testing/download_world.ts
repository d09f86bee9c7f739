import type { IncomingMessage, ServerResponse } from "node:http";
import { dirname, join } from "node:path";
import { webService } from "../../../../host/core/testing/web_service.ts";
import { createHostCore } from "../../../../host/host_core.ts";
import { send } from "../../../../host/media/testing/served_media.ts";
import { readSettings } from "../../../../host/settings.ts";
import { appCoreSignalHandlers, askCore, PersistentBox, startNativeCore } from "../../../core_bridge/index.ts";
import { setPlatform } from "../../../platform/index.ts";
import { createTestPlatform } from "../../../platform/testing/index.ts";
import { put, remove } from "../../../services/registry.ts";

export type Page = string | Buffer | ((request: IncomingMessage, response: ServerResponse) => void);

/** A server whose pages a test writes; every other address is missing. */
export async function servePages() {
  const pages = new Map<string, Page>();
  /** Methods and paths, in the order in which they were asked for. */
  const asked: string[] = [];
  const service = await webService(({ pathname }, response, request) => {
    asked.push(`${request.method} ${pathname}`);
    const page = pages.get(pathname);
    if (typeof page === "function") page(request, response);
    else if (page === undefined) response.writeHead(404).end();
    else send(Buffer.from(page))(request, response);
  });
  return { pages, asked, url: service.url, close: service.close };
}

/** The application's platform on the real host core, in Spanish. The same folder opens it again as it was left. */
export async function openDownloadPlatform(dataFolder: string) {
  const core = createHostCore({
    settings: { ...readSettings(), engineUrl: "" },
    dataFolder,
    supportFolder: join(dataFolder, "support"),
    resolvePath: async (path: string) => path,
    pathOfHandle: () => null,
    versionCode: 1,
    log: () => {},
  });
  // What lies beside the data is the user's
  const settings = { userFolders: [dirname(dataFolder)] };
  const device = await createTestPlatform({ dataDir: dataFolder, core, settings });
  setPlatform({ ...device.platform, device: { ...device.platform.device, locale: "es" } });
  await startNativeCore(appCoreSignalHandlers());
  const path = device.platform.directories.support;
  await askCore("GetResourcesReq", { path, deviceParameter: 35, fixedParameter: 70 }, "GetResourcesResp");
  put("persistentBox", new PersistentBox());
  return {
    async close() {
      remove("persistentBox");
      await device.close();
      await core.close();
      setPlatform(null);
    },
  };
}
