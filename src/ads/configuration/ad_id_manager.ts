/*
 * Turns one network's part of the parsed ads configuration into the ids its ad units need. The
 * network is mapped to a key under "networks", and the object found there is checked field by
 * field on each call, as nothing is cached. Null means that the network is to be left out, while a
 * malformed entry throws.
 */
import { isJsonObject, type JsonObject } from "../../shared/json/ordered_json.ts";
import type { AdNetwork } from "../networks/ad_events.ts";
import type { AdIdProvider, AdNetworkIds } from "../networks/ad_ids.ts";

const keys: Partial<Record<AdNetwork, string>> = {
  appLovin: "appLovinAdIds",
  facebook: "fbAdIds",
  ironSource: "ironSourceAdIds",
};

/** The ids that the configuration has for each network. Fails for ids that are no texts. */
export class AdIdManager implements AdIdProvider {
  readonly #configuration: JsonObject;

  constructor(configuration: JsonObject) {
    this.#configuration = configuration;
  }

  idsFor(network: AdNetwork): AdNetworkIds | null {
    const key = keys[network];
    const { networks } = this.#configuration;
    // A network without an entry in the table above, such as "unity", gives null before "networks"
    // is even checked.
    if (!key) return null;
    if (!isJsonObject(networks)) throw new TypeError('The ads configuration needs "networks" as an object');
    const ids = networks[key];
    if (!isJsonObject(ids)) return null;
    const text = (name: string) => {
      const id = ids[name] ?? null;
      if (id !== null && typeof id !== "string") throw new TypeError(`"${name}" of ${network} is no text`);
      return id;
    };
    const appId = text("appId");
    if (appId === null) throw new TypeError(`${network} has no "appId"`);
    // A blank appId counts as not configured, while a missing or null one has thrown above.
    if (appId.trim() === "") return null;
    return {
      appId,
      interstitialId: text("interstitialId"),
      rewardedId: text("rewardedId"),
      bannerId: text("bannerId"),
      nativeId: network === "appLovin" ? text("nativeId") : null,
    };
  }
}
