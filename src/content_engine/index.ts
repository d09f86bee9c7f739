export * from "./actions/engine_action_service.ts";
export { ClosableBrowserPage } from "./browser/closable_browser_page.tsx";
export { WebViewTab, WebViewTabState } from "./browser/web_view_tab.ts";
export { type ResolvedExternalLink, resolveExternalLink } from "./external_links/resolve_external_link.ts";
export * from "./options/media_options_controller.ts";
export { forgetResolvedInfoMedia } from "./options/resolution_cache.ts";
export { openPlayOptions } from "./playing/open_play_options.tsx";
export { downloadSource, openItemRoute, playSingleOption } from "./playing/open_player.ts";
export {
  extractVideo,
  type OpenedContent,
  openContentOption,
  resolveWithExtractor,
} from "./playing/outside_content.ts";
export { isWebPageLink } from "./playing/web_page_link.ts";
export * from "./requests/engine_request.ts";
export * from "./startup/content_engine_startup.ts";
export {
  type EngineBundleConfig,
  engineConfiguration,
  type RemoteAppConfig,
  titleDataAccess,
} from "./startup/engine_configuration.ts";
export * from "./startup/loading_status.ts";
