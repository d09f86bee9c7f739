import { findOrNull } from "../../services/registry.ts";

let coming: Promise<void> | null = null;

/** Brings the services that the first screen does without. Every other page waits for them. */
export function laterServices(): Promise<void> {
  // At once: a key pressed right after the one that opens a page is meant for that page
  if (findOrNull("mediaActionsService")) return Promise.resolve();
  coming ??= bring().finally(() => {
    coming = null;
  });
  return coming;
}

async function bring(): Promise<void> {
  const { startLaterServices } = await import("./later_services.ts");
  startLaterServices();
}

/** Loads a page together with them. */
export function withLaterServices<Page>(load: () => Promise<Page>): () => Promise<Page> {
  return async () => (await Promise.all([load(), laterServices()]))[0];
}
