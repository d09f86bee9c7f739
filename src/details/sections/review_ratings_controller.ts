/*
 * Keeps one rating for each review site of a title. It begins with the score the item itself
 * carries, so there is something to show at once, and then asks for the ratings of two sites. Each
 * answer replaces the entry of the site it names.
 */
import { type ReadonlySignal, signal } from "@preact/signals";
import { platform } from "../../platform/index.ts";
import { errorText, log } from "../../shared/log.ts";
import type { Item, Rating, ReviewSite } from "../../shared/messages/index.ts";
import { webAddress } from "../../shared/web_address.ts";
import { titlePageUrl } from "./outside_addresses.ts";
import { fetchRating } from "./title_requests.ts";

export class ReviewRatingsController {
  readonly item: Item;
  readonly #ratings;
  #isClosed = false;

  constructor(item: Item) {
    this.item = item;
    // A missing average or count becomes 0, and an id below 1 gets no link, since it has no page
    // to lead to.
    const own: Rating = {
      site: "tmdb",
      score: item.voteAverage ?? 0,
      votes: item.voteCount ?? 0,
      url: item.id < 1 ? null : titlePageUrl(item),
    };
    this.#ratings = signal<ReadonlyMap<ReviewSite, Rating | null>>(
      new Map([
        ["tmdb", own],
        ["imdb", null],
        ["filmaffinity", null],
      ]),
    );
    void this.loadRatings();
  }

  /** In the order in which they are shown; null for a site that hasn't answered or has none. */
  get ratings(): ReadonlySignal<ReadonlyMap<ReviewSite, Rating | null>> {
    return this.#ratings;
  }

  /**
   * Each #load catches its own failure, so one site's error doesn't keep the other's rating away.
   */
  async loadRatings(): Promise<void> {
    if (this.item.id >= 1) await Promise.all([this.#load("tmdb"), this.#load("filmaffinity")]);
  }

  openRatingLink(rating: Rating | null): void {
    // A null rating, a rating without a url and a url that webAddress turns down all open nothing.
    if (rating?.url && webAddress(rating.url)) platform().sharing.openTab().show(rating.url);
  }

  dispose(): void {
    this.#isClosed = true;
  }

  async #load(site: ReviewSite): Promise<void> {
    try {
      // The callback is asked when the request's turn comes, so one still waiting at dispose is
      // never sent.
      const rating = await fetchRating(this.item, site, () => !this.#isClosed);
      // The signal only notifies of a different object, hence the new Map. It copies the value
      // current after the await, so a rating that came meanwhile is kept, and setting an existing
      // key leaves its place in the order unchanged.
      if (rating && !this.#isClosed) this.#ratings.value = new Map(this.#ratings.value).set(rating.site, rating);
    } catch (error) {
      log(`No ${site} rating for TMDB item ${this.item.id}: ${errorText(error)}`);
    }
  }
}
