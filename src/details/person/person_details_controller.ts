/*
 * Loads what is known of one person and holds it for the views. The constructor starts three
 * requests side by side, for the person, the pictures and the known titles, and all of them go
 * through `#ask`, which turns a failure into null. The person and the titles end up in signals
 * that the views read, each with a loading flag; the pictures stay a promise that the gallery
 * waits for. After `dispose` the requests are aborted and late answers change nothing.
 */
import { type ReadonlySignal, signal } from "@preact/signals";
import { titleDataAccess } from "../../content_engine/startup/engine_configuration.ts";
import { askCore } from "../../core_bridge/index.ts";
import { find } from "../../services/registry.ts";
import { tmdbImageUrl } from "../../shared/items/index.ts";
import { errorText, log } from "../../shared/log.ts";
import type { Cast, Item, ItemBox, People } from "../../shared/messages/index.ts";
import { parsePersonImages, personGallery } from "./person_images.ts";

/**
 * Holds for each of the three requests by itself, not for their sum.
 */
const limitMs = 12_000;

/** One member of a title's cast or crew. What the credit says is there from the first moment. */
export class PersonDetailsController {
  /** The title from which the person was opened. */
  readonly item: Item;
  readonly cast: Cast;
  readonly #person = signal<People | null>(null);
  readonly #loadingPerson = signal(true);
  readonly #knownTitles = signal<readonly ItemBox[]>([]);
  readonly #loadingTitles = signal(true);
  /**
   * A promise is enough, because nothing shows the pictures before the gallery is opened; a tap
   * that comes early simply waits for it.
   */
  readonly #images: Promise<string[]>;
  /**
   * Serves twice: it cancels requests that are still running, and it is looked at after each wait
   * before anything is written or opened.
   */
  readonly #closed = new AbortController();

  readonly person: ReadonlySignal<People | null> = this.#person;
  readonly loadingPerson: ReadonlySignal<boolean> = this.#loadingPerson;
  readonly knownTitles: ReadonlySignal<readonly ItemBox[]> = this.#knownTitles;
  readonly loadingTitles: ReadonlySignal<boolean> = this.#loadingTitles;

  constructor({ item, cast }: { readonly item: Item; readonly cast: Cast }) {
    this.item = item;
    this.cast = cast;
    // `item` and `cast` have to be set before this, because the loaders read `cast.id` before
    // their first wait.
    void this.#loadPerson();
    this.#images = this.#loadImages();
    void this.#loadKnownTitles();
  }

  dispose(): void {
    this.#closed.abort();
  }

  /** Path of the photo on the picture service. */
  get personProfilePath(): string | null {
    // A blank path counts as none, so the credit's photo stands in until the person's own arrives,
    // and for good if it has none.
    return this.person.value?.profilePath?.trim() || this.cast.profilePath?.trim() || null;
  }

  /** Nothing happens when there is no photo at all. */
  async openPersonGallery(): Promise<void> {
    const images = personGallery(await this.#images, this.cast.profilePath);
    // The wait above can outlast the page, and a closed page must not open a gallery.
    if (this.#closed.signal.aborted || images.length === 0) return;
    const galleryItems = images.map((path) => ({ url: photoUrl(path) }));
    void find("navigator").toNamed("/gallery", { initialIndex: 0, galleryItems, title: this.cast.name });
  }

  async #loadPerson(): Promise<void> {
    const answer = await this.#ask("Could not load TMDB person", "GetPeopleReq", "GetPeopleResp");
    if (this.#closed.signal.aborted) return;
    // The value is set before the flag, so a view that sees loading ended already finds the
    // person. A failed request ends loading too, with null.
    this.#person.value = answer?.people ?? null;
    this.#loadingPerson.value = false;
  }

  async #loadKnownTitles(): Promise<void> {
    const what = "Could not load known titles for TMDB person";
    const answer = await this.#ask(what, "GetItemBoxPeopleReq", "GetItemBoxPeopleResp");
    // After a failed request the lookup gets an empty list, so it takes the same way as for a
    // person without titles.
    const titles = await find("catalogueSearchService").titleIds.ofPerson(answer?.items ?? []);
    if (this.#closed.signal.aborted) return;
    this.#knownTitles.value = titles;
    this.#loadingTitles.value = false;
  }

  async #loadImages(): Promise<string[]> {
    const what = "Could not load images for TMDB person";
    const answer = await this.#ask(what, "GetPeopleImagesReq", "GetPeopleImagesResp");
    return parsePersonImages(answer?.images ?? null, this.cast.id);
  }

  /** Null when there was no answer in time. */
  async #ask<A extends "GetPeopleResp" | "GetPeopleImagesResp" | "GetItemBoxPeopleResp">(
    failure: string,
    name: "GetPeopleReq" | "GetPeopleImagesReq" | "GetItemBoxPeopleReq",
    answerName: A,
  ) {
    const personId = this.cast.id;
    try {
      return await askCore(name, { personId, eeuurr: titleDataAccess() }, answerName, {
        timeoutMs: limitMs,
        signal: this.#closed.signal,
        matches: (answer) => answer.personId === personId,
      });
    } catch (error) {
      // Closing the page rejects the requests as well; that is expected and stays out of the log.
      if (!this.#closed.signal.aborted) log(`${failure} ${personId} ${errorText(error)}`);
      return null;
    }
  }
}

export function photoUrl(path: string): string {
  return tmdbImageUrl(path, "w440_and_h660_face");
}
