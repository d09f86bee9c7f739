import { channelNames, platform } from "../../platform/index.ts";
import { type DecodedPicture, decodePicture } from "./decoded_picture.ts";
import { type ImageSource, NativeImageRequester } from "./native_image_requester.ts";

interface Loading {
  readonly source: ImageSource;
  readonly picture: Promise<DecodedPicture>;
  resolve(picture: DecodedPicture): void;
  reject(error: unknown): void;
  users: number;
}

export interface PictureUse {
  readonly picture: Promise<DecodedPicture>;
  /** The view went away: a picture that nobody has asked the core for yet is not fetched. */
  cancel(): void;
}

const requestsAtOnce = 12;

/** The decoded pictures; the one that was not used for the longest time goes first. */
export class PictureCache {
  readonly #fetch: (source: ImageSource) => Promise<DecodedPicture>;
  readonly #pictures = new Map<string, DecodedPicture>();
  readonly #loading = new Map<string, Loading>();
  /** Keys not asked for yet; the newest is asked for first, since the viewer looks at it. */
  readonly #waiting: string[] = [];
  #running = 0;
  #bytes = 0;
  #maxEntries = 250;
  #maxBytes = 33_554_432;
  #generation = 0;

  constructor(fetch: (source: ImageSource) => Promise<DecodedPicture>) {
    this.#fetch = fetch;
  }

  get count(): number {
    return this.#pictures.size;
  }

  get byteSize(): number {
    return this.#bytes;
  }

  get maxEntries(): number {
    return this.#maxEntries;
  }

  set maxEntries(count: number) {
    this.#maxEntries = count;
    this.#trim();
  }

  get maxBytes(): number {
    return this.#maxBytes;
  }

  set maxBytes(bytes: number) {
    this.#maxBytes = bytes;
    this.#trim();
  }

  /** Null when it is not there. */
  find(source: ImageSource): DecodedPicture | null {
    const key = keyOf(source);
    const picture = this.#pictures.get(key);
    if (!picture) return null;
    this.#pictures.delete(key);
    this.#pictures.set(key, picture);
    return picture;
  }

  /** The same picture decoded at another size, to be shown until the right one is there. */
  findOtherSize({ url, headers }: ImageSource): DecodedPicture | null {
    const start = `[${JSON.stringify(url)},`;
    const end = `,${JSON.stringify(headers ? [...headers] : null)}]`;
    for (const [key, picture] of this.#pictures) if (key.startsWith(start) && key.endsWith(end)) return picture;
    return null;
  }

  load(source: ImageSource): PictureUse {
    const found = this.find(source);
    if (found) return { picture: Promise.resolve(found), cancel: () => {} };
    const key = keyOf(source);
    let loading = this.#loading.get(key);
    if (!loading) {
      const { promise, resolve, reject } = Promise.withResolvers<DecodedPicture>();
      promise.catch(() => {});
      loading = { source, picture: promise, resolve, reject, users: 0 };
      this.#loading.set(key, loading);
      this.#waiting.push(key);
      // Several cards appear at once; all are known before the first is asked for.
      queueMicrotask(() => this.#askNext());
    }
    loading.users++;
    let isUsed = true;
    return {
      picture: loading.picture,
      cancel: () => {
        if (isUsed && --loading.users === 0) this.#forget(key, loading);
        isUsed = false;
      },
    };
  }

  clear(): void {
    this.#generation++;
    for (const picture of this.#pictures.values()) picture.release();
    this.#pictures.clear();
    this.#bytes = 0;
  }

  #forget(key: string, loading: Loading): void {
    const index = this.#waiting.indexOf(key);
    if (index < 0 || this.#loading.get(key) !== loading) return;
    this.#waiting.splice(index, 1);
    this.#loading.delete(key);
  }

  #askNext(): void {
    while (this.#running < requestsAtOnce) {
      const key = this.#waiting.pop();
      if (key === undefined) return;
      void this.#ask(key, this.#loading.get(key)!);
    }
  }

  async #ask(key: string, loading: Loading): Promise<void> {
    const generation = this.#generation;
    this.#running++;
    try {
      const picture = await this.#fetch(loading.source);
      if (generation === this.#generation) this.#keep(key, picture);
      loading.resolve(picture);
    } catch (error) {
      loading.reject(error);
    } finally {
      this.#running--;
      this.#loading.delete(key);
      this.#askNext();
    }
  }

  #keep(key: string, picture: DecodedPicture): void {
    this.#pictures.set(key, picture);
    this.#bytes += picture.byteSize;
    this.#trim();
  }

  #trim(): void {
    for (const [key, picture] of this.#pictures) {
      if (this.#pictures.size <= this.#maxEntries && this.#bytes <= this.#maxBytes) return;
      this.#pictures.delete(key);
      this.#bytes -= picture.byteSize;
      // The view that has just asked for it still has to take it up.
      setTimeout(() => picture.release(), 1000);
    }
  }
}

function keyOf({ url, headers, maxWidth, maxHeight }: ImageSource): string {
  return JSON.stringify([url, maxWidth ?? null, maxHeight ?? null, headers ? [...headers] : null]);
}

const stillPrefix = "still:";

/** Names the picture of a film on this device, given by its path or the address of its document. */
export const filmStill = (uri: string) => stillPrefix + uri;

let requester: NativeImageRequester | null = null;

async function fetchPicture(source: ImageSource): Promise<Uint8Array> {
  if (!source.url.startsWith(stillPrefix)) {
    requester ??= new NativeImageRequester();
    return requester.request(source);
  }
  const uri = source.url.slice(stillPrefix.length);
  const still = await platform().channel(channelNames.media).invoke("still", { uri });
  if (!still) throw new Error("The film gives no picture");
  return still;
}

export const pictureCache = new PictureCache(async (source) => decodePicture(await fetchPicture(source)));
