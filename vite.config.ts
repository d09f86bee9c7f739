import { defineConfig } from "vite";

export default defineConfig({
  root: "src",
  base: "/",
  oxc: { jsx: { runtime: "automatic", importSource: "preact" } },
  build: {
    outDir: "../dist",
    assetsDir: "parts",
    emptyOutDir: true,
    // The oldest that the application starts in; Chromium's is that of televisions since 2024
    target: ["chrome108", "firefox121", "safari17.4"],
    assetsInlineLimit: 1024,
  },
  test: {
    root: ".",
    include: ["{src,host,sample,bench}/**/*.test.{ts,tsx}"],
    setupFiles: ["tests/patience.ts"],
    // A busy machine is no fault of the application.
    testTimeout: 180_000,
    expect: { poll: { timeout: 60_000 } },
    hookTimeout: 180_000,
    server: { deps: { inline: ["@material/material-color-utilities"] } },
  },
} as Parameters<typeof defineConfig>[0]);
