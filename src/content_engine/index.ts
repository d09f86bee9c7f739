export * from "./actions/engine_action_service.ts";
export * from "./options/media_options_controller.ts";
export { forgetResolvedInfoMedia } from "./options/resolution_cache.ts";
export * from "./requests/engine_request.ts";
export * from "./startup/content_engine_startup.ts";
export {
  type EngineBundleConfig,
  engineConfiguration,
  type RemoteAppConfig,
} from "./startup/engine_configuration.ts";
export * from "./startup/loading_status.ts";
