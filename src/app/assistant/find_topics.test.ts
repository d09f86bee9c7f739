/*
 * Checks with the application's own help topics that findTopics puts the expected one first for
 * several questions.
 */
import { expect, test } from "vitest";
import { startServices } from "../testing/running_services.ts";
import { helpTopics } from "../tour/help_topics.ts";
import { findTopics } from "./find_topics.ts";

test("a question in the user's own words finds its topic", async () => {
  const services = await startServices();
  // The empty question returns the topics in their given order, so "site" is simply the first. For
  // "xyz" the list is empty and the id undefined.
  const answers = Object.entries({
    "": "site",
    "How do I change the language?": "settings",
    fav: "favorites",
    "where are my downloads": "library",
    COLÓURS: "settings",
    xyz: undefined,
  });
  const found = answers.map(([question]) => [question, findTopics(helpTopics, question)[0]?.id]);
  await services.close();
  expect(found).toEqual(answers);
});
