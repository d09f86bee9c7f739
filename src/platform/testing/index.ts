export { createTestPlatform, type TestPlatform } from "./test_platform.ts";
