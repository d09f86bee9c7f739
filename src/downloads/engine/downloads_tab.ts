import { signal } from "@preact/signals";

/** Tabs of the downloads page. */
export const downloadsTabs = { library: 0, web: 1, torrents: 2 } as const;

/** The tab that the downloads page shows, also the next time that it opens. Whoever sets it leads the user there. */
export const downloadsTabIndex = signal<number>(downloadsTabs.library);
