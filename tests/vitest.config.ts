import { defineConfig } from "vitest/config";

export default defineConfig({
  test: {
    root: import.meta.dirname,
    include: ["**/*.test.ts"],
    globalSetup: "./surroundings.ts",
    setupFiles: ["./patience.ts"],
    // A busy machine is no fault of the application.
    testTimeout: 180_000,
    hookTimeout: 180_000,
    expect: { poll: { timeout: 60_000 } },
    // Each file has a browser and a host of its own.
    maxWorkers: "50%",
  },
});
