/*
 * Checks that titles asked for at the same time each get their own answer. The handlers record
 * which ids were asked for and send the answers over a running connection. Release dates must wait
 * for one another, while team requests are told apart by the id in the answer and shared between
 * calls for the same title.
 */
import { afterEach, expect, test, vi } from "vitest";
import { type RunningServices, startServices } from "../../app/testing/running_services.ts";
import {
  publishEngineConfiguration,
  readEngineConfiguration,
} from "../../content_engine/startup/engine_configuration.ts";
import { Item } from "../../shared/messages/index.ts";
import { fetchReleaseDates, fetchTeam } from "./title_requests.ts";

let services: RunningServices;
afterEach(() => services.close());

test("Two titles that ask at once each get their own answer", async () => {
  const asked: number[] = [];
  // Holds the release date answers back as functions, so that the test decides when each one is
  // sent.
  const answers: (() => void)[] = [];
  services = await startServices({
    handlers: {
      GetDatesReleasedReq({ item }, connection) {
        asked.push(item.id);
        // Nothing else in this answer says which title it is for, so the id travels as the country
        // and is compared at the end.
        const date = {
          country: String(item.id),
          certification: null,
          language: null,
          note: null,
          releaseDate: null,
          type: 3,
        };
        answers.push(() => connection.send("GetDatesReleasedResp", { dates: [date] }));
      },
      GetTeamReq({ item }, connection) {
        asked.push(item.id);
        // Meant for somebody else.
        connection.send("GetTeamResp", { team: { id: item.id + 1, cast: [], crew: [] } });
        connection.send("GetTeamResp", { team: { id: item.id, cast: [], crew: [] } });
      },
    },
  });
  publishEngineConfiguration(readEngineConfiguration({ eeuurr: "" })!);
  const [first, second] = [1, 2].map((id) => Item.make({ id, type: "movie" }));

  const dates = [fetchReleaseDates(first!), fetchReleaseDates(second!)];
  // Both calls have been made, yet only the first title has been asked for; the second request
  // goes out after the first answer.
  await vi.waitFor(() => expect(asked).toEqual([1]));
  answers[0]!();
  await vi.waitFor(() => expect(asked).toEqual([1, 2]));
  answers[1]!();
  expect((await Promise.all(dates)).map(([date]) => date?.country)).toEqual(["1", "2"]);

  // Cast and crew of one page share a request.
  asked.length = 0;
  // Three calls for two titles lead to two requests, because the first two share theirs. The ids
  // are sorted before the comparison, as each title has its own queue and the order of arrival
  // isn't part of the check.
  const teams = await Promise.all([first!, first!, second!].map(fetchTeam));
  expect(teams.map(({ id }) => id)).toEqual([1, 1, 2]);
  expect(asked.toSorted()).toEqual([1, 2]);
});
