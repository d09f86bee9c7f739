import { type ReadonlySignal, signal } from "@preact/signals";
import { jsonMapOrEmpty, jsonObjectOrNone } from "../../shared/json/json_in_text.ts";
import { isJsonObject, type JsonObject } from "../../shared/json/ordered_json.ts";

interface BothLanguages {
  readonly es: string;
  readonly en: string;
}

/** Settings of the service behind the application; texts are empty when missing. */
export interface RemoteAppConfig {
  /** Without it titles can be looked at but not played. */
  readonly enabledApp: boolean;
  readonly urlPlayStore: string;
  readonly urlPrivacyPolicy: string;
  readonly urlTerms: string;
  readonly importantNotice: { readonly title: BothLanguages; readonly content: BothLanguages } | null;
}

/** What the engine script says about itself at its start. */
export interface EngineBundleConfig {
  /** Passed through to every request for title data. */
  readonly eeuurr: string;
  readonly sites: unknown;
  readonly startRoute: string;
  readonly config: JsonObject | null;
  readonly adIdManager: JsonObject | null;
  readonly remoteConfig: RemoteAppConfig;
}

const current = signal<EngineBundleConfig | null>(null);

/** Null until the engine has started. */
export const engineConfiguration: ReadonlySignal<EngineBundleConfig | null> = current;

export function publishEngineConfiguration(next: EngineBundleConfig): void {
  current.value = next;
}

/** Goes along with every request for title data. Fails as long as the engine hasn't given it. */
export function titleDataAccess(): string {
  if (!current.value) throw new Error("The engine has not started yet.");
  return current.value.eeuurr;
}

/** Null when the answer is no object. */
export function readEngineConfiguration(answer: unknown): EngineBundleConfig | null {
  if (!isJsonObject(answer)) return null;
  return {
    eeuurr: textOrEmpty(answer.eeuurr),
    sites: answer.sites,
    startRoute: textOrEmpty(answer.startRoute),
    config: jsonObjectOrNone(answer.config),
    adIdManager: jsonObjectOrNone(answer.adIdManager),
    remoteConfig: readRemoteConfig(jsonMapOrEmpty(answer.remoteConfig)),
  };
}

function readRemoteConfig(remote: JsonObject): RemoteAppConfig {
  const notice = jsonObjectOrNone(remote.importantNotice);
  return {
    enabledApp: remote.enabledApp === true,
    urlPlayStore: textOrEmpty(remote.urlPlayStore),
    urlPrivacyPolicy: textOrEmpty(remote.urlPrivacyPolicy),
    urlTerms: textOrEmpty(remote.urlTerms),
    importantNotice: notice && { title: bothLanguages(notice.title), content: bothLanguages(notice.content) },
  };
}

function bothLanguages(value: unknown): BothLanguages {
  const texts = jsonMapOrEmpty(value);
  return { es: textOrEmpty(texts.es), en: textOrEmpty(texts.en) };
}

function textOrEmpty(value: unknown): string {
  return typeof value === "string" ? value : "";
}
