import { withoutDiacritics } from "../../catalogue/service/without_diacritics.ts";
import type { HelpTopic } from "../tour/help_topics.ts";

/** Enough of a word to know it in its other forms. */
const stemLength = 5;

/**
 * The topics that a question in the user's own words is about, the best first. A word counts the more the fewer topics
 * have it, so that "how do I" and the like don't matter. Without a question all.
 */
export function findTopics(topics: readonly HelpTopic[], question: string): readonly HelpTopic[] {
  const asked = new Set(stemsOf(question));
  if (asked.size === 0) return topics;
  const texts = topics.map((topic) => ({ title: stemsOf(topic.title()), answer: stemsOf(topic.answer()) }));
  const scores = topics.map(() => 0);
  for (const stem of asked) {
    // The last word may still be typed.
    const isIn = (words: readonly string[]) => words.some((word) => word.startsWith(stem));
    const worth = texts.map(({ title, answer }) => (isIn(title) ? 3 : isIn(answer) ? 1 : 0));
    const having = worth.filter((value) => value > 0).length;
    worth.forEach((value, index) => {
      if (value > 0) scores[index]! += value / having ** 2;
    });
  }
  const scored = topics.map((topic, index) => ({ topic, score: scores[index]! }));
  const best = Math.max(...scores);
  return scored
    .filter(({ score }) => score > 0 && score >= best / 2)
    .sort((a, b) => b.score - a.score)
    .map(({ topic }) => topic);
}

function stemsOf(text: string): string[] {
  const words =
    withoutDiacritics(text)
      .toLowerCase()
      .match(/\p{L}{3,}/gu) ?? [];
  return words.map((word) => word.slice(0, stemLength));
}
