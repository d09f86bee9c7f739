import { type ReadonlySignal, signal } from "@preact/signals";
import { jsonMapOrEmpty } from "../../shared/json/json_in_text.ts";

/** One picture: its whole address. */
export interface GalleryItem {
  readonly url: string;
}

/** Pictures that are looked at one at a time. */
export class GalleryController {
  readonly title: string;
  readonly items: readonly GalleryItem[];
  readonly #index = signal(0);
  readonly index: ReadonlySignal<number> = this.#index;

  /** The route's arguments: "initialIndex", "galleryItems" and "title". */
  constructor(value: unknown) {
    const args = jsonMapOrEmpty(value);
    this.title = typeof args.title === "string" ? args.title : "";
    this.items = (Array.isArray(args.galleryItems) ? args.galleryItems : []).filter(
      (item): item is GalleryItem => typeof item?.url === "string",
    );
    this.show(Number.isSafeInteger(args.initialIndex) ? (args.initialIndex as number) : 0);
  }

  /** The nearest index that there is. */
  show(index: number): void {
    this.#index.value = Math.max(0, Math.min(this.items.length - 1, index));
  }
}
