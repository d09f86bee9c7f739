import { defineConfig } from "vite";

export default defineConfig({
  root: "src",
  base: "/",
  oxc: { jsx: { runtime: "automatic", importSource: "preact" } },
  build: { outDir: "../dist", assetsDir: "parts", emptyOutDir: true, target: "es2022", assetsInlineLimit: 1024 },
  test: {
    root: ".",
    include: ["{src,host,sample,bench}/**/*.test.{ts,tsx}"],
    testTimeout: 20_000,
    // Films are made before some of them, which takes long beside busy neighbours.
    hookTimeout: 120_000,
    server: { deps: { inline: ["@material/material-color-utilities"] } },
  },
} as Parameters<typeof defineConfig>[0]);
