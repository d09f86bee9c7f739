import { platform } from "../../platform/index.ts";
import type { WebPageRequest } from "../../shared/browser_service.ts";
import { isJsonObject } from "../../shared/json/ordered_json.ts";
import { readHeaders, readText, requireText } from "../../shared/json/read_json.ts";
import { webAddress } from "../../shared/web_address.ts";

export interface WebPageMap {
  readonly request: WebPageRequest;
  /** Whether scripts are left out of the page's text. */
  readonly removeScripts: boolean;
}

/** Reads how the engine or an option describes a web page; fails for anything but an http or https address. */
export function readWebPageMap(map: unknown): WebPageMap {
  if (!isJsonObject(map)) throw new Error("There is no description of a web page");
  const address = webAddress(requireText(map, "url"));
  if (!address) throw new Error("Only http and https pages can be opened");
  const { device } = platform();
  return {
    request: {
      url: address.href,
      headers: readHeaders(map),
      userAgent: readText(map, "userAgent") || device.userAgent || null,
      language: device.locale,
    },
    removeScripts: map.removeScripts === true,
  };
}
