export { RateAppDialog } from "./rate_app_dialog.tsx";
export { RatePromptHost } from "./rate_prompt_host.tsx";
export { RatePromptStore } from "./rate_prompt_store.ts";
