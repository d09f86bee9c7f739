export { AboutPage } from "./about_page.tsx";
export { openUriExternally } from "./open_externally.ts";
