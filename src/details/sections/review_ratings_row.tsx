import type { Item } from "../../shared/messages/index.ts";
import { PeopleIcon, pick, RoundedCard } from "../../ui_kit/index.ts";
import { CardStrip } from "./card_strip.tsx";
import { ReviewRatingsController } from "./review_ratings_controller.ts";
import { useSectionController } from "./use_section_controller.ts";
import "./review_ratings_row.css";

/** How the review sites rate a title. */
export function ReviewRatingsRow({ item }: { readonly item: Item }) {
  const reviews = useSectionController(() => new ReviewRatingsController(item));
  return (
    <CardStrip viewKey="ratings" label={pick("Valoraciones", "Ratings")}>
      {[...reviews.ratings.value].map(([site, rating]) => (
        <RoundedCard
          key={site}
          radius={12}
          label={site}
          style={{ width: "108px", height: "118px" }}
          onTap={() => reviews.openRatingLink(rating)}
        >
          <span class="review-rating">
            <img class="review-rating__logo" src={`/assets/images/${site}.png`} alt="" />
            {rating !== null && rating.score > 0 && <ScoreLines score={rating.score} votes={rating.votes} />}
          </span>
        </RoundedCard>
      ))}
    </CardStrip>
  );
}

/** A score of 0 to 10 in percent, and from how many people it comes. */
export function ScoreLines({ score, votes }: { readonly score: number | null; readonly votes: number | null }) {
  if (score === null && votes === null) return null;
  return (
    <span class="score-lines">
      {score !== null && <strong>{Math.round(score * 10)}%</strong>}
      {votes !== null && (
        <span class="score-lines__votes">
          {votes}
          <PeopleIcon size={13} aria-hidden="true" />
        </span>
      )}
    </span>
  );
}
