/*
 * Maps the names that an engine script may call to handlers, which take the script's JSON data and
 * give JSON or null back. Some do work and answer with its result, such as fetching an address or
 * loading a page. Others only start something in the interface and answer without waiting for it
 * to end.
 */
import { find } from "../../services/registry.ts";
import { detailsRoutePath, itemBoxFromJson } from "../../shared/items/index.ts";
import type { JsonObject } from "../../shared/json/ordered_json.ts";
import { readHeaders, readText, requireText } from "../../shared/json/read_json.ts";
import { showToast } from "../../ui_kit/index.ts";
import { updateLoadingStatus } from "../startup/loading_status.ts";
import type { ActionContext } from "./action_context.ts";
import { headlessPage, pageDialog } from "./page_actions.ts";

type Action = (data: JsonObject, context: ActionContext) => Promise<JsonObject | null> | JsonObject | null;

/** Longer ones would not fit into one message to the engine. */
const largestAnswer = 16 * 1024 * 1024;

/** What the engine script may ask for, by name. A failure rejects the script's promise. */
export const engineActions: Readonly<Record<string, Action>> = {
  async fetchUrl(data, { http }) {
    // The method falls back to GET. The status isn't judged here: whatever the client returns goes
    // to the script, with the body read to its end as text.
    const answer = await http.request({
      url: requireText(data, "url"),
      method: readText(data, "method") ?? "GET",
      headers: readHeaders(data),
      body: readText(data, "body") ?? undefined,
      maxBytes: largestAnswer,
    });
    return { status: answer.status, headers: answer.headers, body: await answer.text(), url: answer.url };
  },

  headlessPage,
  pageDialog,

  loadingState(data) {
    // A number is held within 0 to 100, so 130 becomes 100 and -5 becomes 0; anything else becomes
    // null.
    const progress = typeof data.progress === "number" ? Math.min(100, Math.max(0, data.progress)) : null;
    // A field that is absent or of another type is left out of the update. Progress is compared
    // with null so that 0 still counts.
    updateLoadingStatus({
      ...(progress !== null && { progress }),
      ...(typeof data.text === "string" && { text: data.text }),
      ...(typeof data.retry === "boolean" && { retry: data.retry }),
    });
    return null;
  },

  notice(data) {
    showToast(requireText(data, "text"));
    return null;
  },

  navigate(data) {
    // The promise is dropped, so the script has its answer before the navigation ends.
    void find("navigator").toNamed(requireText(data, "route"), data.arguments ?? null);
    return null;
  },

  openDetails(data) {
    // The id of the rebuilt item makes the route, and the item itself travels along as the
    // argument.
    const item = itemBoxFromJson(data.itemBox);
    void find("adsManager").navigateWithInterstitial({
      route: detailsRoutePath(item.id),
      screen: "details",
      arguments: item,
      kind: "toNamed",
    });
    return { Ok: "ok" };
  },
};
