export { createPagePlatform, openPagePlatform, type PagePlatform } from "./page_platform.ts";
