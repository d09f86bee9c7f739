import { openPagePlatform } from "../../src/browser_platform/page_platform.ts";

/** Takes the application's place on its page. */
export async function openOwnPlatform() {
  // What the application says of its lost connection may come late, and would take the focus
  document.getElementById("app")?.remove();
  const { platform } = await openPagePlatform(console.error);
  return platform;
}
