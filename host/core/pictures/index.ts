import { errorText } from "../../../src/shared/log.ts";
import { PictureCache } from "../../storage/picture_cache.ts";
import type { CoreHandlers } from "../core.ts";
import { PictureSource } from "./picture_source.ts";

export interface PicturesOptions {
  /** A folder for nothing else. */
  readonly cacheFolder: string;
  /** 512 MB by default. */
  readonly cacheLimitBytes?: number;
}

export interface Pictures {
  readonly handlers: Pick<CoreHandlers, "ImageRequest">;
  close(): Promise<void>;
}

/** Fetches pictures, fits them into the wanted size and keeps them on disk. Answers come as they are ready. */
export function createPictures({ cacheFolder, cacheLimitBytes = 512 * 1024 * 1024 }: PicturesOptions): Pictures {
  const cache = new PictureCache(cacheFolder, cacheLimitBytes);
  const source = new PictureSource(cache);
  return {
    handlers: {
      async ImageRequest({ id, ...wanted }, connection) {
        try {
          connection.send("ImageResponse", { id, meta: "", bytes: await source.get(wanted), error: null });
        } catch (error) {
          connection.send("ImageResponse", { id, meta: "", bytes: new Uint8Array(), error: errorText(error) });
        }
      },
    },
    async close() {
      source.close();
      await cache.close();
    },
  };
}
