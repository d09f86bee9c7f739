/*
 * Browses the network for AirPlay services, tries whether each takes a connection, and hands a
 * description of it to the owner's callbacks. The browser's list goes to #compare, which reports
 * ids that are gone and starts #tell for new or changed ones; #tell tries the ports and calls
 * onUpsert. Both share the #told map, where a device stays null until its ports were tried. These
 * runs aren't awaited and can overlap, so the stored identity decides whether a result still
 * counts.
 */
import type { JsonObject } from "../../../src/shared/json/ordered_json.ts";
import { type FoundService, ServiceBrowser } from "../discovery/service_browser.ts";
import { type AirPlayFeatures, readFeatures } from "./airplay_features.ts";
import { openSocket } from "./open_socket.ts";

interface AirPlayReceiversOptions {
  onUpsert(device: JsonObject): void;
  onRemoved(id: string): void;
  log(line: string): void;
}

export const usualPort = 7000;
const answersWithinMs = 1200;

/** The receivers in the network, with what they can do. */
export class AirPlayReceivers {
  readonly #options: AirPlayReceiversOptions;
  readonly #browser: ServiceBrowser;
  /** What was told of each, by id. */
  readonly #told = new Map<string, { identity: string; device: JsonObject | null }>();

  constructor(options: AirPlayReceiversOptions) {
    this.#options = options;
    this.#browser = new ServiceBrowser({
      type: "_airplay._tcp.local",
      onChange: (services) => this.#compare(services),
      log: options.log,
    });
  }

  start(): void {
    this.#browser.start();
  }

  stop(): void {
    this.#browser.stop();
  }

  /** A new listener knows none of them. */
  tellAgain(): void {
    // An entry whose ports are still being tried has no device yet; #tell reports it by itself
    // later.
    for (const { device } of this.#told.values()) if (device) this.#options.onUpsert(device);
  }

  #compare(services: readonly FoundService[]): void {
    // Services without a deviceid are dropped here, which is why idOf may take it as given. When
    // two services share an id, the later one wins.
    const here = new Map(services.flatMap((service) => (service.facts.deviceid ? [[idOf(service), service]] : [])));
    for (const id of [...this.#told.keys()]) {
      if (here.has(id)) continue;
      this.#told.delete(id);
      this.#options.onRemoved(id);
    }
    for (const [id, service] of here) {
      // The whole service is its own fingerprint: a changed address, port or fact leads to a new
      // run of #tell.
      const identity = JSON.stringify(service);
      if (this.#told.get(id)?.identity === identity) continue;
      // Written before #tell runs, so that the same service in the next list doesn't start a
      // second run.
      this.#told.set(id, { identity, device: null });
      void this.#tell(id, identity, service);
    }
  }

  async #tell(id: string, identity: string, { instance, address, port, facts }: FoundService): Promise<void> {
    // Some announce a port on which nobody listens.
    const [own, usual] = await Promise.all([answers(address, port), port !== usualPort && answers(address, usualPort)]);
    const told = this.#told.get(id);
    // Meanwhile the service may have gone or changed. A change has started its own run, which
    // reports instead.
    if (told?.identity !== identity) return;
    const features = readFeatures(facts.features ?? "");
    const reachable = own || usual;
    told.device = {
      id,
      protocol: "airPlay",
      name: instance.split("._airplay")[0]!,
      address,
      port: !own && usual ? usualPort : port,
      model: facts.model ?? null,
      ...describe(features, reachable),
      capabilities: { mimeTypes: [], canSeek: false, canSetVolume: false },
      extra: {
        reachable,
        supportsVideoV2: features.supportsVideoV2,
        supportsTransientPairing: features.supportsTransientPairing,
        features: facts.features ?? "",
        featuresHex: features.hex,
        statusFlags: facts.flags ?? "",
        requiredTransport: "airplayMirroring",
      },
    };
    this.#options.onUpsert(told.device);
  }
}

function idOf({ facts }: FoundService): string {
  return facts.deviceid!.toLowerCase();
}

function describe(features: AirPlayFeatures, reachable: boolean): { description: string; englishDescription: string } {
  // The first thing that is missing decides, so an unreachable receiver is called that whatever
  // its features are.
  const [description, englishDescription] = !reachable
    ? ["El receptor no responde en su puerto AirPlay.", "The receiver does not answer on its AirPlay port."]
    : !features.supportsVideoV2
      ? [
          "Solo admite el AirPlay antiguo o la duplicación de pantalla.",
          "It takes only the older AirPlay or a copy of the screen.",
        ]
      : !features.supportsTransientPairing
        ? ["Exige emparejarse con un código de su pantalla.", "It wants to be paired with a code from its screen."]
        : ["Listo para recibir video.", "Ready for video."];
  return { description: description!, englishDescription: englishDescription! };
}

async function answers(address: string, port: number): Promise<boolean> {
  const socket = await openSocket(address, port, answersWithinMs).catch(() => null);
  socket?.destroy();
  return socket !== null;
}
