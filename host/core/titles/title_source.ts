import type { Item, MediaType } from "../../../src/shared/messages/index.ts";
import type { TmdbClient } from "../tmdb/client.ts";
import { type Fields, text } from "../tmdb/fields.ts";
import { itemOf } from "./item_record.ts";

/** Reads whole records in one question each, so that what screens ask for next is already here. */
export class TitleSource {
  readonly #client: TmdbClient;

  constructor(client: TmdbClient) {
    this.#client = client;
  }

  /** What is missing in the language comes in English. Null when the service doesn't know the title. */
  async item(id: number, type: MediaType, language: string): Promise<Item | null> {
    const details = await this.#details(id, type, language);
    if (!details) return null;
    const item = itemOf(id, type, details);
    if (isEnglish(language) || (item.overview !== null && item.trailers!.results.length > 0)) return item;
    const english = await this.#inEnglish(() => this.#details(id, type, "en"));
    if (!english) return item;
    const other = itemOf(id, type, english);
    return {
      ...item,
      overview: item.overview ?? other.overview,
      tagline: item.tagline ?? other.tagline,
      trailers: item.trailers!.results.length > 0 ? item.trailers : other.trailers,
    };
  }

  /** A person with pictures and titles. */
  async person(id: number, language: string): Promise<Fields | null> {
    const person = await this.#person(id, language);
    if (!person || isEnglish(language) || text(person.biography) !== null) return person;
    const english = await this.#inEnglish(() => this.#person(id, "en"));
    return { ...person, biography: english?.biography };
  }

  async #details(id: number, type: MediaType, language: string): Promise<Fields | null> {
    if (id < 1) return null;
    return type === "movie"
      ? this.#client.get(`movie/${id}`, {
          language,
          append_to_response: "credits,videos,release_dates,external_ids",
        })
      : this.#client.get(`tv/${id}`, { language, append_to_response: "aggregate_credits,videos,external_ids" });
  }

  async #person(id: number, language: string): Promise<Fields | null> {
    if (id < 1) return null;
    return this.#client.get(`person/${id}`, { language, append_to_response: "images,combined_credits" });
  }

  /** Without the addition the answer is still a good one. */
  async #inEnglish(ask: () => Promise<Fields | null>): Promise<Fields | null> {
    try {
      return await ask();
    } catch {
      return null;
    }
  }
}

const isEnglish = (language: string) => /^en\b/i.test(language);
