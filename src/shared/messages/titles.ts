/*
 * Declares the messages with which titles and people are asked for and answered, as two maps of
 * record definitions keyed by message name. A request names its subject by ids or carries a whole
 * Item, and an answer holds parts defined in the neighbouring modules. Each key repeats the name
 * given to record, so a rename has to change both.
 */
import { int64, list, optional, record, string } from "../wire/index.ts";
import { People, Rating, ReleaseDateElement, ReviewSite, SeasonDetailsModel, Team, Trailer } from "./credits.ts";
import { Item } from "./item.ts";
import { ItemBox } from "./item_box.ts";
import { MediaType } from "./media_type.ts";
import { DataMain } from "./sections.ts";

// `eeuurr` is a text of the content engine's configuration, passed through unchanged.

const ofPerson = { personId: int64, eeuurr: string };

/**
 * Details are asked for by type and tmdbId, as the Item itself is what the answer brings. The
 * three requests about a person share ofPerson, so a field added there reaches all three.
 */
export const titleRequests = {
  GetDetailsItemReq: record("GetDetailsItemReq", {
    type: MediaType,
    tmdbId: int64,
    eeuurr: string,
    language: string,
  }),
  GetTeamReq: record("GetTeamReq", { item: Item, eeuurr: string, language: string }),
  GetRatingReq: record("GetRatingReq", { item: Item, eeuurr: string, site: ReviewSite }),
  GetTrailerReq: record("GetTrailerReq", { item: Item, eeuurr: string, language: string }),
  GetDatesReleasedReq: record("GetDatesReleasedReq", { item: Item, eeuurr: string }),
  GetPeopleReq: record("GetPeopleReq", ofPerson),
  GetPeopleImagesReq: record("GetPeopleImagesReq", ofPerson),
  GetItemBoxPeopleReq: record("GetItemBoxPeopleReq", ofPerson),
} as const;

/**
 * An optional field marks a single thing that may be lacking; the trailer is required. Answers
 * about a person repeat personId, which tells whom they concern even when the rest is lacking.
 */
export const titleAnswers = {
  GetDataMainResp: record("GetDataMainResp", { dataMain: DataMain }),
  GetDetailsItemResp: record("GetDetailsItemResp", { item: optional(Item) }),
  GetTeamResp: record("GetTeamResp", { team: optional(Team) }),
  GetRatingResp: record("GetRatingResp", { rating: optional(Rating) }),
  GetTrailerResp: record("GetTrailerResp", { trailer: Trailer }),
  GetDatesReleasedResp: record("GetDatesReleasedResp", { dates: list(ReleaseDateElement) }),
  GetPeopleResp: record("GetPeopleResp", { personId: int64, people: optional(People) }),
  /** `images`: JSON text {id, profiles: [{file_path, vote_count}]}. */
  GetPeopleImagesResp: record("GetPeopleImagesResp", { personId: int64, images: optional(string) }),
  GetItemBoxPeopleResp: record("GetItemBoxPeopleResp", { personId: int64, items: list(ItemBox) }),
  GetSeasonDetailsResp: record("GetSeasonDetailsResp", { season: optional(SeasonDetailsModel) }),
  GetCollectionItemsResp: record("GetCollectionItemsResp", { items: list(ItemBox) }),
} as const;
