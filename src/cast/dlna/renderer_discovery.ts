/*
 * Runs a timed SSDP search and turns the answers into cast devices. Each address an answer names
 * is queued, its description fetched and parsed, the renderer asked which formats it takes, and
 * the grown device list emitted. Starts and stops run strictly one after another, since they share
 * the search, its timer and the platform's discovery guard. Descriptions are fetched outside that
 * order, so devices can still be added after the search has stopped.
 */
import { channelNames, type HttpClient, MissingMethodError, platform } from "../../platform/index.ts";
import { ParallelLimit, ParallelLimits } from "../../shared/parallel_limit.ts";
import { BroadcastStream } from "../models/broadcast_stream.ts";
import type { CastDevice, CastDeviceCapabilities } from "../models/cast_device.ts";
import { CastFailure } from "../models/cast_failure.ts";
import { castFailure } from "../models/read_failure.ts";
import { logDlna } from "./dlna_log.ts";
import { type DlnaRenderer, type RendererDescription, readRendererDescription } from "./renderer_description.ts";
import { keptAway } from "./renderer_link.ts";
import { soapCall } from "./soap_call.ts";
import { type Sender, SsdpSearch } from "./ssdp_search.ts";
import { answerLimits, answerText, answerTimeoutMs, elementsOf, textOfFirst } from "./xml_answer.ts";

const searchMs = 6000;

/** Finds the renderers of the local network. They stay known until the next search begins. */
export class RendererDiscovery {
  readonly deviceUpdates = new BroadcastStream<readonly CastDevice[]>();
  readonly #http: HttpClient;
  readonly #onRunning: (isRunning: boolean) => void;
  /**
   * By the description's id, so a renderer that answers from a second address replaces its entry
   * instead of appearing twice.
   */
  readonly #devices = new Map<string, CastDevice>();
  #search: SsdpSearch | null = null;
  /** What the last search found, with whether it was told from here. */
  #asked = new Set<string>();
  /** A silent device keeps its connection for seconds, and a browser has six of them for everything. */
  readonly #ofAll = new ParallelLimit(3);
  readonly #ofOneSender = new ParallelLimits(1);
  #end: ReturnType<typeof setTimeout> | undefined;
  /**
   * What the platform last confirmed, not what was last requested.
   */
  #guardOn = false;
  #lastStep: Promise<void> = Promise.resolve();

  constructor(http: HttpClient, onRunning: (isRunning: boolean) => void) {
    this.#http = http;
    this.#onRunning = onRunning;
  }

  /** Begins from nothing, also while a search runs. */
  start(): Promise<void> {
    return this.#inOrder(() => this.#start());
  }

  stop(): Promise<void> {
    return this.#inOrder(() => this.#stop());
  }

  /**
   * Each step waits for the one before. The caller gets the step's own failure, while the stored
   * promise swallows it so that later steps still run.
   */
  #inOrder(step: () => Promise<void>): Promise<void> {
    const done = this.#lastStep.then(step);
    this.#lastStep = done.catch(() => {});
    return done;
  }

  async #start(): Promise<void> {
    // The private method, because the public one would queue behind this very step and never
    // finish.
    await this.#stop();
    // Outside the try: when the guard is refused, the start fails with the earlier devices still
    // listed and nothing reported as running.
    await this.#turnGuard(true);
    logDlna("Starting SSDP discovery.");
    this.#onRunning(true);
    try {
      this.#devices.clear();
      this.deviceUpdates.emit([]);
      // A new set, not a cleared one: its identity marks the search, and requests still queued
      // from an earlier one see the difference and do nothing.
      this.#asked = new Set();
      this.#search = new SsdpSearch((address, sender) => this.#ask(address, sender));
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
    // Otherwise the timer of an earlier search could end a later one too soon.
    clearTimeout(this.#end);
    const search = this.#search;
    this.#search = null;
    // Whatever fails here, listeners learn that the search is no longer running.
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
        throw castFailure("discoveryFailed", answer.message ?? refused, { retryable: true });
      }
    } catch (error) {
      // A platform without the guard can still search. The flag stays off, so stopping won't call
      // the platform either.
      if (error instanceof MissingMethodError) return;
      if (error instanceof CastFailure) throw error;
      throw castFailure("discoveryFailed", refused, { cause: error, retryable: true });
    }
    // Reached only on success, so a release that failed is tried again at the next stop.
    this.#guardOn = on;
  }

  /** Once, though devices answer each of the questions. */
  #ask(location: URL, { address, isHere }: Sender): void {
    const asked = this.#asked;
    // Who told it is part of the key: an address named by another device, which may be refused,
    // doesn't use up the same address told from here.
    const key = `${isHere} ${location}`;
    if (asked.has(key)) return;
    asked.add(key);
    const register = async () => {
      if (this.#asked === asked) await this.#register(location, isHere);
    };
    // The sender's place is taken first. The other way round, one sender's waiting requests could
    // fill all three shared places and block everyone else.
    void this.#ofOneSender.run(address, () => this.#ofAll.run(register));
  }

  async #register(address: URL, isHere: boolean): Promise<void> {
    // The same client also serves the SOAP call below, so the control addresses in a description
    // are held to the same limit.
    const http = isHere ? this.#http : keptAway(this.#http);
    try {
      const signal = AbortSignal.timeout(answerTimeoutMs);
      const answer = await http.request({ ...answerLimits, url: address.href, signal });
      if (answer.status < 200 || answer.status > 299) return;
      const description = readRendererDescription(await answerText(answer), address);
      if (!description) return;
      const { id, name, renderer } = description;
      const sink = await readSink(http, renderer);
      // Links made later read both from here, and so choose the same kind of client as this search
      // did.
      const device = { ...deviceOf(description, address, sink), extra: { renderer, isHere } };
      this.#devices.set(id, device);
      logDlna(`DLNA renderer registered: ${name} (${device.address}).`);
      this.deviceUpdates.emit([...this.#devices.values()]);
    } catch (error) {
      logDlna(`Could not register the SSDP device at ${address}.`, error);
    }
  }
}

/** What the renderer says that it takes; nothing when it doesn't say. */
async function readSink(http: HttpClient, { connectionManager }: DlnaRenderer): Promise<string[]> {
  if (!connectionManager) return [];
  try {
    const answer = await soapCall(http, connectionManager, "GetProtocolInfo");
    const sink = textOfFirst(elementsOf(answer), "Sink") ?? "";
    return sink
      .split(",")
      .map((entry) => entry.trim())
      .filter(Boolean);
  } catch {
    // A renderer that fails to answer is still listed, just with no known formats.
    return [];
  }
}

function deviceOf({ id, name, model, renderer }: RendererDescription, address: URL, sink: string[]): CastDevice {
  // The third field is the type: "http-get:*:video/mp4:*" gives "video/mp4". Entries with fewer
  // fields are left out here but stay in protocolInfo.
  const mimeTypes = sink.map((entry) => entry.split(":")[2]?.toLowerCase()).filter((type) => type !== undefined);
  const capabilities: CastDeviceCapabilities = {
    mimeTypes: new Set(mimeTypes),
    protocolInfo: new Set(sink),
    canSeek: true,
    canSetVolume: renderer.renderingControl !== null,
  };
  // A URL leaves its port empty when it is the scheme's default; that reads as 0 and becomes 80.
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
