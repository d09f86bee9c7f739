import { defineConfig } from "vitest/config";

export default defineConfig({
  test: {
    root: import.meta.dirname,
    include: ["**/*.test.ts"],
    globalSetup: "./surroundings.ts",
    testTimeout: 120_000,
    hookTimeout: 120_000,
    // A busy machine is no fault of the application.
    expect: { poll: { timeout: 30_000 } },
    // Each file has a browser and a host of its own.
    maxWorkers: "50%",
  },
});
