export type { MediaEngine, MediaEngineListener } from "./media_engine.ts";
export { MediaError, Superseded } from "./media_error.ts";
export { createMediaServiceClient, type MediaServiceClient } from "./media_service_client.ts";
export type * from "./medium.ts";
export { createMediaEngine, type MediaEngineOptions } from "./video_element_engine.ts";
