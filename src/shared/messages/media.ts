import { bool, bytes, map, optional, record, string, uint8, uint32, uint64 } from "../wire/index.ts";

// Names that end in `Json` hold JSON text of an object.

const RGB = record("RGB", { r: uint8, g: uint8, b: uint8 });
const textResult = { output: string, error: optional(string) };

export const mediaRequests = {
  /** `width` and `height`: upper limits in pixels. */
  ImageRequest: record("ImageRequest", {
    id: uint32,
    url: string,
    width: optional(uint32),
    height: optional(uint32),
    headers: optional(map(string)),
  }),
  /** `command`: "start" with a download plan, or "cancel" with {taskId}. */
  MediaDownloadCommand: record("MediaDownloadCommand", { taskId: uint64, command: string, payload: string }),
  DesktopCastCommand: record("DesktopCastCommand", {
    requestId: uint64,
    generationId: uint64,
    command: string,
    argsJson: string,
  }),
  CastGatewayCommand: record("CastGatewayCommand", { requestId: uint64, command: string, argsJson: string }),
  AppUpdateMetaReq: record("AppUpdateMetaReq", { channel: string }),
} as const;

export const mediaAnswers = {
  ImageResponse: record("ImageResponse", { id: uint32, meta: string, bytes, error: optional(string) }),
  /** `status` "completed", "failed" and "cancelled" end the download; 0 in `totalBytes` means unknown. */
  MediaDownloadEvent: record("MediaDownloadEvent", {
    taskId: uint64,
    note: string,
    status: string,
    flag: bool,
    message: string,
    downloadedBytes: uint64,
    totalBytes: uint64,
    detail: string,
    progressJson: string,
  }),
  DesktopCastResponse: record("DesktopCastResponse", {
    requestId: uint64,
    tag: uint64,
    ok: bool,
    errorCode: string,
    message: string,
    payloadJson: string,
  }),
  DesktopCastEvent: record("DesktopCastEvent", { eventJson: string }),
  /** `requestId` 0 is a notice, its kind in `errorCode`. */
  CastGatewayResponse: record("CastGatewayResponse", {
    requestId: uint64,
    ok: bool,
    errorCode: string,
    message: string,
    payloadJson: string,
  }),
  AppUpdateMetaRes: record("AppUpdateMetaRes", { ok: bool, entryJson: string, error: string }),
  CompressResp: record("CompressResp", textResult),
  DecompressResp: record("DecompressResp", textResult),
  ExtractColorResp: record("ExtractColorResp", { color: RGB, tag: uint32 }),
} as const;
