/*
 * Loads web pages through the host's browser on behalf of the engine, either unseen or in a
 * dialog. Both ways read the same kind of description, and both give the address, the stripped
 * HTML and, if there was a script, its result. On failure they tell the user if the browser is
 * missing and then throw the error on, so the caller still learns of it.
 */
import type { LoadedPage } from "../../shared/browser_service.ts";
import type { JsonObject } from "../../shared/json/ordered_json.ts";
import { readInteger, readText } from "../../shared/json/read_json.ts";
import { showToast } from "../../ui_kit/index.ts";
import { browserFaultTexts } from "../browser/browser_fault_texts.ts";
import { callBrowser, faultOf } from "../browser/driven_browser.ts";
import { stripPageHtml } from "../browser/strip_page_html.ts";
import { readWebPageMap } from "../browser/web_page_map.ts";
import type { ActionContext } from "./action_context.ts";

const defaultMs = 30_000;
/**
 * Shared by all unseen loads for as long as the module lives; dialogs don't consult it.
 */
let wasToldOfMissingBrowser = false;

/** Loads a page that nobody sees. */
export async function headlessPage(data: JsonObject): Promise<JsonObject> {
  const { request, removeScripts } = readWebPageMap(data);
  const script = readText(data, "script");
  // Only a missing value gets the default; a 0 is passed on as 0.
  const timeoutMs = readInteger(data, "timeoutMs") ?? defaultMs;
  try {
    const page = await callBrowser("loadUnseen", { page: request, script, timeoutMs });
    return answerOf(page, script, removeScripts);
  } catch (error) {
    // The engine may ask for many pages; the user needs to hear it once.
    if (!wasToldOfMissingBrowser) wasToldOfMissingBrowser = tellOfMissingBrowser(error);
    throw error;
  }
}

/** Shows a page until its script gives something or the user closes it. */
export async function pageDialog(data: JsonObject, { openPageDialogs }: ActionContext): Promise<JsonObject> {
  const { request, removeScripts } = readWebPageMap(data);
  const script = readText(data, "script");
  const title = readText(data, "title") || new URL(request.url).hostname;
  // Counted up before the dialog's code is loaded and down in the finally block, so the count
  // stays balanced when the import or the page fails.
  openPageDialogs.value++;
  try {
    const { showPageDialog } = await import("../browser/page_dialog.tsx");
    const page = await showPageDialog({ request, script, title });
    // Closing by the user isn't a failure: the promise resolves with closed set to true.
    return page ? answerOf(page, script, removeScripts) : { closed: true };
  } catch (error) {
    tellOfMissingBrowser(error);
    throw error;
  } finally {
    openPageDialogs.value--;
  }
}

function answerOf({ url, html, result }: LoadedPage, script: string | null, removeScripts: boolean): JsonObject {
  return { url, html: stripPageHtml(html, removeScripts), ...(script !== null && { result }) };
}

/**
 * Returns whether the toast was shown. Any other fault gives false, so headlessPage leaves its
 * flag down and can still tell of a missing browser later.
 */
function tellOfMissingBrowser(error: unknown): boolean {
  const isMissing = faultOf(error) === "browser_missing";
  if (isMissing) showToast(browserFaultTexts("browser_missing").text);
  return isMissing;
}
