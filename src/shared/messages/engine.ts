import {
  bool,
  enumeration,
  float64,
  int32,
  int64,
  optional,
  type RecordOf,
  record,
  string,
  uint32,
  uint64,
  type ValueOf,
} from "../wire/index.ts";

export const ExternalLinkSite = enumeration("ExternalLinkSite", ["filmaffinity", "imdb"]);
export type ExternalLinkSite = ValueOf<typeof ExternalLinkSite>;

/** What is known of a title, for finding its page on an outside site. */
export const ExternalLinkQuery = record("ExternalLinkQuery", {
  site: ExternalLinkSite,
  title: string,
  originalTitle: optional(string),
  year: optional(int32),
  /** "movie" or "tv". */
  mediaType: string,
  tmdbId: optional(int64),
  imdbId: optional(string),
  wikidataId: optional(string),
});
export type ExternalLinkQuery = RecordOf<typeof ExternalLinkQuery>;

export const engineRequests = {
  JsEvalReq: record("JsEvalReq", { id: uint32, code: string }),
  /** `result` is JSON text, empty when `error` is not. */
  JsBridgeRes: record("JsBridgeRes", { id: uint32, result: string, error: string }),
  JsInitReq: record("JsInitReq", { payload: string, restart: optional(bool) }),
  BootScriptReq: record("BootScriptReq", { channel: string, storageDir: string, force: bool }),
  RejectScriptReq: record("RejectScriptReq", { channel: string, storageDir: string, scriptId: uint64 }),
  ResolveExternalLinkReq: record("ResolveExternalLinkReq", { id: uint32, query: ExternalLinkQuery }),
} as const;

export const engineAnswers = {
  /** `result` counts only when `error` is empty. */
  JsEvalRes: record("JsEvalRes", { id: uint32, result: string, error: string }),
  /** A call of the engine into the application; `payload` is JSON text. */
  JsBridgeReq: record("JsBridgeReq", { id: uint32, payload: string }),
  JsInitRes: record("JsInitRes", { ok: bool, error: string }),
  JsLogRes: record("JsLogRes", { line: string }),
  /** `reason` "contract": no script for this version of the application; any other text: the network. */
  BootScriptRes: record("BootScriptRes", {
    ok: bool,
    scriptId: uint64,
    name: string,
    note: string,
    reason: string,
    detail: string,
    extra: string,
  }),
  ResolveExternalLinkResp: record("ResolveExternalLinkResp", {
    id: uint32,
    url: string,
    source: string,
    score: optional(float64),
  }),
} as const;
