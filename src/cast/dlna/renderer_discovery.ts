import { channelNames, type HttpClient, MissingMethodError, platform } from "../../platform/index.ts";
import { BroadcastStream } from "../models/broadcast_stream.ts";
import type { CastDevice, CastDeviceCapabilities } from "../models/cast_device.ts";
import { CastFailure } from "../models/cast_failure.ts";
import { logDlna } from "./dlna_log.ts";
import { type DlnaRenderer, type RendererDescription, readRendererDescription } from "./renderer_description.ts";
import { soapCall } from "./soap_call.ts";
import { SsdpSearch } from "./ssdp_search.ts";
import { answerLimits, answerText, answerTimeoutMs, elementsOf, textOfFirst } from "./xml_answer.ts";

const searchMs = 6000;

/** Finds the renderers of the local network. They stay known until the next search begins. */
export class RendererDiscovery {
  readonly deviceUpdates = new BroadcastStream<readonly CastDevice[]>();
  readonly #http: HttpClient;
  readonly #onRunning: (isRunning: boolean) => void;
  readonly #renderers = new Map<string, DlnaRenderer>();
  readonly #devices = new Map<string, CastDevice>();
  #search: SsdpSearch | null = null;
  #end: ReturnType<typeof setTimeout> | undefined;
  #guardOn = false;
  #lastStep: Promise<void> = Promise.resolve();

  constructor(http: HttpClient, onRunning: (isRunning: boolean) => void) {
    this.#http = http;
    this.#onRunning = onRunning;
  }

  rendererOf(deviceId: string): DlnaRenderer | null {
    return this.#renderers.get(deviceId) ?? null;
  }

  /** Begins from nothing, also while a search runs. */
  start(): Promise<void> {
    return this.#inOrder(() => this.#start());
  }

  stop(): Promise<void> {
    return this.#inOrder(() => this.#stop());
  }

  #inOrder(step: () => Promise<void>): Promise<void> {
    const done = this.#lastStep.then(step);
    this.#lastStep = done.catch(() => {});
    return done;
  }

  async #start(): Promise<void> {
    await this.#stop();
    await this.#turnGuard(true);
    logDlna("Starting SSDP discovery.");
    this.#onRunning(true);
    try {
      this.#renderers.clear();
      this.#devices.clear();
      this.deviceUpdates.emit([]);
      this.#search = new SsdpSearch((address) => void this.#register(address));
      await this.#search.start();
      this.#end = setTimeout(() => {
        this.stop().catch((error) => logDlna("SSDP discovery was not stopped properly.", error));
      }, searchMs);
    } catch (error) {
      logDlna("SSDP discovery failed.", error);
      await this.#stop().catch(() => {});
      throw error;
    }
  }

  async #stop(): Promise<void> {
    clearTimeout(this.#end);
    const search = this.#search;
    this.#search = null;
    try {
      const closed = (await search?.stop()) ?? 0;
      await this.#turnGuard(false);
      if (closed > 0) logDlna(`SSDP discovery stopped; ${this.#devices.size} renderer(s) found.`);
    } finally {
      this.#onRunning(false);
    }
  }

  /** Keeps the device's network awake for the answers. */
  async #turnGuard(on: boolean): Promise<void> {
    if (this.#guardOn === on) return;
    const refused = "Could not update the DLNA Wi-Fi lock.";
    try {
      const answer = await platform()
        .channel(channelNames.cast)
        .invoke(on ? "startDiscoveryGuard" : "stopDiscoveryGuard");
      if (answer?.ok === false) {
        throw new CastFailure("discoveryFailed", answer.message ?? refused, { retryable: true });
      }
    } catch (error) {
      if (error instanceof MissingMethodError) return;
      if (error instanceof CastFailure) throw error;
      throw new CastFailure("discoveryFailed", refused, { cause: error, retryable: true });
    }
    this.#guardOn = on;
  }

  async #register(address: URL): Promise<void> {
    try {
      const signal = AbortSignal.timeout(answerTimeoutMs);
      const answer = await this.#http.request({ ...answerLimits, url: address.href, signal });
      if (answer.status < 200 || answer.status > 299) return;
      const description = readRendererDescription(await answerText(answer), address);
      if (!description) return;
      const { id, name, renderer } = description;
      const device = deviceOf(description, address, await this.#readSink(renderer));
      this.#renderers.set(id, renderer);
      this.#devices.set(id, device);
      logDlna(`DLNA renderer registered: ${name} (${device.address}).`);
      this.deviceUpdates.emit([...this.#devices.values()]);
    } catch (error) {
      logDlna(`Could not register the SSDP device at ${address}.`, error);
    }
  }

  /** What the renderer says that it takes; nothing when it doesn't say. */
  async #readSink({ connectionManager }: DlnaRenderer): Promise<string[]> {
    if (!connectionManager) return [];
    try {
      const answer = await soapCall(this.#http, connectionManager, "GetProtocolInfo");
      const sink = textOfFirst(elementsOf(answer), "Sink") ?? "";
      return sink
        .split(",")
        .map((entry) => entry.trim())
        .filter(Boolean);
    } catch {
      return [];
    }
  }
}

function deviceOf({ id, name, model, renderer }: RendererDescription, address: URL, sink: string[]): CastDevice {
  const mimeTypes = sink.map((entry) => entry.split(":")[2]?.toLowerCase()).filter((type) => type !== undefined);
  const capabilities: CastDeviceCapabilities = {
    mimeTypes: new Set(mimeTypes),
    protocolInfo: new Set(sink),
    canSeek: true,
    canSetVolume: renderer.renderingControl !== null,
  };
  return {
    id,
    name,
    address: address.hostname,
    port: Number(address.port) || 80,
    protocol: "dlna",
    model,
    description: null,
    capabilities,
    extra: {},
  };
}
