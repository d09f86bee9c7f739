export type { BrowserRecord } from "./browser_services.ts";
export { createTestPlatform, type TestPlatform, type TestPlatformOptions } from "./test_platform.ts";
