/*
 * Describes the traffic with the core's stores: the key-value box, favourites, history and watch
 * progress. Changes carry a `requestId`, and their answers repeat it with the outcome. Requests
 * for whole lists and for counts carry none, nor do their answers, so those can't be matched to
 * one particular request.
 */
import {
  bool,
  float64,
  int32,
  int64,
  list,
  optional,
  type RecordOf,
  record,
  string,
  uint32,
  type ValueOf,
  variants,
} from "../wire/index.ts";
import { ItemBox } from "./item_box.ts";

/** The value of one key of the key-value box. */
export const DynamicSimple = variants("DynamicSimple", {
  Int: int32,
  Float: float64,
  String: string,
  Bool: bool,
  Null: null,
});
/**
 * `Null` is a value in its own right, and `GetDynamicResponse` can also leave `value` out, so a
 * reader has two forms of nothing to handle.
 */
export type DynamicSimple = ValueOf<typeof DynamicSimple>;

/** How far a title was watched. */
export const ProgItem = record("ProgItem", {
  id: string,
  seconds: int64,
  /** Position divided by duration. */
  ratio: float64,
});
/**
 * 1800 seconds into a film of 7200 give a `ratio` of 0.25. The duration isn't sent, but follows as
 * 1800 / 0.25, except at ratio 0.
 */
export type ProgItem = RecordOf<typeof ProgItem>;

/**
 * Shared by the requests that need nothing but a number; a field added here goes into all of them.
 */
const request = { requestId: uint32 };
/**
 * Shared by the answers that report a change. `error` is required text, so its mere presence tells
 * nothing: look at `success`.
 */
const outcome = { requestId: uint32, success: bool, error: string };

/**
 * Requests and answers aren't paired by name. Setting and deleting a favourite have no answers of
 * their own, only `FavMutationResponse` for favourites as a whole, so the `requestId` has to tell
 * which change was meant.
 */
export const storeRequests = {
  SetDynamicRequest: record("SetDynamicRequest", { requestId: uint32, key: string, value: DynamicSimple }),
  GetDynamicRequest: record("GetDynamicRequest", { requestId: uint32, key: string }),
  FlushGlobalBoxRequest: record("FlushGlobalBoxRequest", request),
  SetFavRequest: record("SetFavRequest", { requestId: uint32, item: ItemBox }),
  DelFavRequest: record("DelFavRequest", { requestId: uint32, id: string }),
  GetFavRequest: record("GetFavRequest", { id: string, requestId: uint32 }),
  /** `selector` is always absent. */
  GetFavsReq: record("GetFavsReq", { selector: optional(string) }),
  GetFavLengthReq: record("GetFavLengthReq", {}),
  GetHistsReq: record("GetHistsReq", {}),
  GetHistLengthReq: record("GetHistLengthReq", {}),
  SetHistReq: record("SetHistReq", { requestId: uint32, item: ItemBox }),
  DelHistReq: record("DelHistReq", { requestId: uint32, id: string }),
  SetProgReq: record("SetProgReq", { requestId: uint32, id: string, seconds: int64, ratio: float64 }),
  GetProgReq: record("GetProgReq", { id: string }),
  GetDelIdsProg: record("GetDelIdsProg", { requestId: uint32, ids: list(string) }),
  GetClearFavsReq: record("GetClearFavsReq", request),
  GetClearHistReq: record("GetClearHistReq", request),
  GetClearProg: record("GetClearProg", request),
  /** `deviceParameter` is 12 on a TV, else 35; `fixedParameter` is 70. */
  GetResourcesReq: record("GetResourcesReq", { path: string, deviceParameter: int32, fixedParameter: int32 }),
  DeleteFirsts100ItemsReq: record("DeleteFirsts100ItemsReq", {}),
} as const;

/**
 * An absent `item` is how a lookup says that it found nothing. In `GetProgRes` that leaves no
 * trace of the title asked for, so the asker has to remember it.
 */
export const storeAnswers = {
  SetDynamicResponse: record("SetDynamicResponse", outcome),
  GetDynamicResponse: record("GetDynamicResponse", {
    requestId: uint32,
    value: optional(DynamicSimple),
    info: string,
    error: string,
  }),
  DelDynamicResponse: record("DelDynamicResponse", outcome),
  FlushGlobalBoxResponse: record("FlushGlobalBoxResponse", outcome),
  FavMutationResponse: record("FavMutationResponse", outcome),
  GetFavResponse: record("GetFavResponse", { item: optional(ItemBox), requestId: uint32 }),
  GetFavsRes: record("GetFavsRes", { items: list(ItemBox) }),
  GetFavLengthResp: record("GetFavLengthResp", { count: int32 }),
  GetHistsRes: record("GetHistsRes", { items: list(ItemBox) }),
  GetHistLengthResp: record("GetHistLengthResp", { count: int32 }),
  HistMutationResponse: record("HistMutationResponse", outcome),
  ProgMutationResponse: record("ProgMutationResponse", outcome),
  GetProgRes: record("GetProgRes", { item: optional(ProgItem) }),
  /** `percent` is 100 when the core has finished. */
  ProgressInsertItemsResponse: record("ProgressInsertItemsResponse", { message: string, percent: float64 }),
  GetResourcesResp: record("GetResourcesResp", { initialized: bool }),
  DeleteFirsts100ItemsResp: record("DeleteFirsts100ItemsResp", { success: bool }),
  GetItemByIdResponse: record("GetItemByIdResponse", { item: optional(ItemBox) }),
  GetItemsByResp: record("GetItemsByResp", { items: list(ItemBox) }),
  GetHitResp: record("GetHitResp", { item: optional(ItemBox) }),
} as const;
