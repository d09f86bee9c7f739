export { browserLocale, type ConnectionEnd, reopenPage } from "./connection.ts";
export { openPagePlatform, type PagePlatform } from "./page_platform.ts";
