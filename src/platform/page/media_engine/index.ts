export type { MediaEngine } from "./media_engine.ts";
export { MediaError, Superseded } from "./media_error.ts";
export { createMediaServiceClient, type MediaServiceClient, sourceKind } from "./media_service_client.ts";
export type * from "./medium.ts";
export { createMediaEngine } from "./video_element_engine.ts";
