import type { ViewEvent } from "../../src/shared/browser_service.ts";
import { channelNames } from "../../src/shared/channel_names.ts";
import type { HostPeer } from "../../src/shared/channels/index.ts";
import { InstalledBrowser, type InstalledBrowserOptions } from "./installed_browser.ts";
import { PageView } from "./page_view.ts";
import { UnseenPages } from "./unseen_pages.ts";

export { findBrowser } from "./find_browser.ts";

export interface BrowserService {
  /** Answers this page's calls until the answered function is called, which closes all that the page opened. */
  attach(peer: HostPeer): () => void;
  close(): Promise<void>;
}

/** Opens web pages in the browser of this device, unseen or as pictures for the application to show. */
export function createBrowserService(options: InstalledBrowserOptions): BrowserService {
  const browser = new InstalledBrowser(options);
  const unseen = new UnseenPages(browser);
  return {
    attach(peer) {
      const views = new Map<string, PageView>();
      const detach = peer.handle(channelNames.browser, {
        loadUnseen: (request, signal) => unseen.load(request, signal),
        openView({ view, ...request }) {
          views.get(view)?.close();
          const tell = (event: object) => peer.emit(channelNames.browser, { ...event, view } as ViewEvent);
          views.set(view, new PageView(browser, request, tell));
        },
        resizeView: ({ view, size }) => views.get(view)?.resize(size),
        sendInput: ({ view, input }) => views.get(view)?.sendInput(input),
        pictureSeen: ({ view, picture }) => views.get(view)?.pictureSeen(picture),
        leaveFullscreen: ({ view }) => views.get(view)?.leaveFullscreen(),
        closeView({ view }) {
          views.get(view)?.close();
          views.delete(view);
        },
      });
      return () => {
        detach();
        for (const view of views.values()) view.close();
      };
    },
    close: () => browser.close(),
  };
}
