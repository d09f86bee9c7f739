import { mkdtemp, rm } from "node:fs/promises";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { requestOrigin } from "../../../host/channels/http/origin.ts";
import { type ChannelSettings, createChannels, type HostChannels } from "../../../host/channels/index.ts";
import type { CoreLink, NativeCore } from "../../../host/core/core.ts";
import { type ChannelPeer, type CoreFrame, connectPeers } from "../../shared/host_protocol/index.ts";
import { createHostServices, type LocalChannels } from "../host_client/index.ts";
import type { Platform } from "../platform.ts";
import { type BrowserRecord, createBrowserServices } from "./browser_services.ts";
import { createMemoryHistory } from "./memory_history.ts";

export interface TestPlatformOptions {
  /** Kept at the end, for a second start; default: a temporary folder that goes with `close`. */
  readonly dataDir?: string;
  /** The host's core, which the caller closes; without one, core messages go nowhere. */
  readonly core?: NativeCore;
  readonly settings?: Partial<ChannelSettings>;
}

export interface TestPlatform {
  readonly platform: Platform & LocalChannels;
  /** The application's end of the connection. */
  readonly peer: ChannelPeer;
  /** The host's end, for tests that add handlers or send events of their own. */
  readonly hostPeer: ChannelPeer;
  readonly host: HostChannels;
  readonly browser: BrowserRecord;
  /** What the host logged. */
  readonly log: readonly string[];
  close(): Promise<void>;
}

/** The platform for tests in Node: the real host in this process, and a browser that only records. */
export async function createTestPlatform(options: TestPlatformOptions = {}): Promise<TestPlatform> {
  const dataDir = options.dataDir ?? (await mkdtemp(join(tmpdir(), "lumora-test-")));
  const log: string[] = [];
  const host = createChannels({
    dataDir,
    settings: { deviceKind: "phone", downloadFolder: join(dataDir, "public_downloads"), ...options.settings },
    log: (line) => log.push(line),
  });

  let postToApplication: (frame: CoreFrame) => void = () => {};
  let coreLink: CoreLink | null = null;
  const onFault = (error: unknown) => log.push(String(error));
  const [peer, hostPeer] = connectPeers(
    { onFault, onCore: (frame) => postToApplication(frame) },
    { onFault, onCore: (frame) => coreLink?.receive(frame) },
  );
  coreLink = options.core?.connect((frame) => hostPeer.sendCore(frame)) ?? null;
  const detach = host.attach(hostPeer, () => coreLink?.close());

  const link = { peer, onCore: (listener: (frame: CoreFrame) => void) => void (postToApplication = listener) };
  const { services, record } = createBrowserServices();
  const platform = {
    ...(await createHostServices(link, requestOrigin)),
    ...services,
    history: createMemoryHistory().history,
  };
  return {
    platform,
    peer,
    hostPeer,
    host,
    browser: record,
    log,
    async close() {
      peer.close();
      coreLink?.close();
      detach();
      hostPeer.close();
      await host.close();
      if (!options.dataDir) await rm(dataDir, { recursive: true, force: true });
    },
  };
}
