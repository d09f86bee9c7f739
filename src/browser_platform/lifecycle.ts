/*
 * Turns the visibility, hiding and reloading of the page into one state, and carries out requests
 * to exit. The browser's events all go through one function, which drops repeats before it tells
 * the listeners.
 */
import type { Lifecycle, LifecycleState } from "../platform/lifecycle.ts";
import { channelNames } from "../shared/channel_names.ts";
import type { PagePeer } from "../shared/channels/index.ts";
import { beforeReload } from "./connection.ts";

/** A window that only lost the focus stays "resumed": its film goes on. */
export function createPageLifecycle(peer: PagePeer, leave: () => void): Lifecycle {
  const listeners = new Set<(state: LifecycleState) => void>();
  let exitHandler: (() => Promise<"exit" | "cancel">) | null = null;
  let state: LifecycleState = visibleState();

  const change = (next: LifecycleState) => {
    if (next === state) return;
    state = next;
    // Goes through a copy, so a listener that adds or removes others doesn't alter the round under
    // way.
    for (const listener of [...listeners]) listener(next);
  };
  document.addEventListener("visibilitychange", () => change(visibleState()));
  beforeReload(() => change("detached"));
  addEventListener("pagehide", () => change("detached"));
  // A page that the browser brings back from its cache would otherwise stay "detached".
  addEventListener("pageshow", () => change(visibleState()));

  const lifecycle: Lifecycle = {
    get state() {
      return state;
    },
    onChange(listener) {
      listeners.add(listener);
      return () => listeners.delete(listener);
    },
    onExitRequest(handler) {
      exitHandler = handler;
      return () => {
        // Undoing an older registration must not remove the handler that has since replaced it.
        if (exitHandler === handler) exitHandler = null;
      };
    },
    async requestExit() {
      // Without a handler the answer is undefined, which lets the exit go on.
      if ((await exitHandler?.()) === "cancel") return false;
      lifecycle.exit(0);
      return true;
    },
    exit(status) {
      leave();
      void peer
        .call(channelNames.application, "exit", { status })
        .catch(() => {})
        // A browser keeps a tab that the user opened.
        .finally(() => window.close());
    },
  };
  return lifecycle;
}

function visibleState(): LifecycleState {
  return document.visibilityState === "visible" ? "resumed" : "paused";
}
