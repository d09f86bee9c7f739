import type { RecordOf } from "../wire/index.ts";
import { engineAnswers, engineRequests } from "./engine.ts";
import { mediaAnswers, mediaRequests } from "./media.ts";
import { playerAnswers, playerRequests } from "./player.ts";
import { storeAnswers, storeRequests } from "./store.ts";
import { titleAnswers, titleRequests } from "./titles.ts";

export * from "./credits.ts";
export { ExternalLinkQuery, ExternalLinkSite } from "./engine.ts";
export * from "./item.ts";
export * from "./item_box.ts";
export * from "./media_type.ts";
export { playerAnswers, TorrentFileSignalPiece } from "./player.ts";
export * from "./sections.ts";
export { DynamicSimple, ProgItem } from "./store.ts";

/** Every message from the application to the native core. */
export const toCore = {
  ...storeRequests,
  ...titleRequests,
  ...engineRequests,
  ...mediaRequests,
  ...playerRequests,
} as const;
export type ToCore = { [K in keyof typeof toCore]: RecordOf<(typeof toCore)[K]> };

/** Every message from the native core to the application, but for those of the player component. */
export const appAnswers = { ...storeAnswers, ...titleAnswers, ...engineAnswers, ...mediaAnswers } as const;

/** Every message from the native core to the application. */
export const fromCore = { ...appAnswers, ...playerAnswers } as const;
export type FromCore = { [K in keyof typeof fromCore]: RecordOf<(typeof fromCore)[K]> };

/** The name under which the core posts its log lines; the text is the binary part. */
export const coreLogName = "CoreLog";
