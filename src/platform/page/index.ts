export { browserLocale, type ConnectionEnd, reopenPage } from "./connection.ts";
export { openPagePlatform } from "./page_platform.ts";
