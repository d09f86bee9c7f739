import { titleDataAccess } from "../../content_engine/startup/engine_configuration.ts";
import { askCore } from "../../core_bridge/index.ts";
import { find } from "../../services/registry.ts";
import type { Item, Rating, ReleaseDateElement, ReviewSite, Team, Trailer } from "../../shared/messages/index.ts";

const teamLimitMs = 10_000;
/** Longer than the core ever takes: it answers each request, also when it finds nothing. */
const answerLimitMs = 60_000;

const queues = new Map<string, Promise<unknown>>();

/** Most answers don't say whose they are: the next request of a type waits for the answer to the one before. */
function inTurn<T>(type: string, ask: () => Promise<T>): Promise<T> {
  const answer = (queues.get(type) ?? Promise.resolve()).then(ask);
  queues.set(
    type,
    answer.catch(() => {}),
  );
  return answer;
}

const language = () => find("catalogueSearchService").detailsLanguageCode;

const teams = new Map<string, Promise<Team>>();

/** Cast and crew are asked for together: both sections of a page share one request. */
export function fetchTeam(item: Item): Promise<Team> {
  const key = `${item.type}:${item.id}:${language()}`;
  let team = teams.get(key);
  if (!team) {
    // A film and a series can have the same id.
    team = inTurn(`team ${item.id}`, async () => {
      const request = { item, eeuurr: titleDataAccess(), language: language() };
      const answer = await askCore("GetTeamReq", request, "GetTeamResp", {
        timeoutMs: teamLimitMs,
        matches: ({ team }) => team?.id === item.id,
      });
      return answer.team!;
    }).finally(() => teams.delete(key));
    teams.set(key, team);
  }
  return team;
}

export function fetchReleaseDates(item: Item): Promise<readonly ReleaseDateElement[]> {
  return inTurn("release dates", async () => {
    const request = { item, eeuurr: titleDataAccess() };
    return (await askCore("GetDatesReleasedReq", request, "GetDatesReleasedResp", { timeoutMs: answerLimitMs })).dates;
  });
}

export function fetchTrailer(item: Item): Promise<Trailer> {
  return inTurn("trailer", async () => {
    const request = { item, eeuurr: titleDataAccess(), language: language() };
    return (await askCore("GetTrailerReq", request, "GetTrailerResp", { timeoutMs: answerLimitMs })).trailer;
  });
}

/** Null when the site has no rating of the title, or when nobody waits for it any more. */
export function fetchRating(item: Item, site: ReviewSite, isWanted: () => boolean): Promise<Rating | null> {
  return inTurn("rating", async () => {
    if (!isWanted()) return null;
    const request = { item, eeuurr: titleDataAccess(), site };
    return (await askCore("GetRatingReq", request, "GetRatingResp", { timeoutMs: answerLimitMs })).rating;
  });
}
