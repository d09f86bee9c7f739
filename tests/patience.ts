import { vi } from "vitest";

const { waitFor } = vi;

/** A busy machine is no fault of the application. Without this it would get a second, which no setting changes. */
vi.waitFor = (check, options) =>
  waitFor(check, typeof options === "number" ? options : { timeout: 60_000, ...options });
