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
    // Real films play here, on machines that may stall at any moment. The output names what was tried again.
    retry: 1,
    expect: { poll: { timeout: 60_000 } },
    // Each file has a browser and a host of its own.
    maxWorkers: "50%",
  },
});
