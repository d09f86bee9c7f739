/*
 * Shows one card for each site in the controller's map, in the order of that map. The logo is
 * there from the start; the score joins it when the signal brings a rating above 0. ratingText
 * puts the same figures into words for the card's label, and ScoreLines draws them.
 */
import type { Item, ReviewSite } from "../../shared/messages/index.ts";
import { PeopleIcon, pick, RoundedCard } from "../../ui_kit/index.ts";
import { CardStrip } from "./card_strip.tsx";
import { ReviewRatingsController } from "./review_ratings_controller.ts";
import { useSectionController } from "./use_section_controller.ts";
import "./review_ratings_row.css";

/**
 * A site without an entry here is called by its key in the label.
 */
const siteNames: Readonly<Partial<Record<ReviewSite, string>>> = {
  tmdb: "TMDB",
  imdb: "IMDb",
  filmaffinity: "FilmAffinity",
};

/** How the review sites rate a title. */
export function ReviewRatingsRow({ item }: { readonly item: Item }) {
  // A site without a rating keeps its card, with the logo alone and the bare site name as label.
  // Its tap still calls openRatingLink, which does nothing for null.
  const reviews = useSectionController(() => new ReviewRatingsController(item));
  return (
    <CardStrip viewKey="ratings" label={pick("Valoraciones", "Ratings")}>
      {[...reviews.ratings.value].map(([site, rating]) => (
        <RoundedCard
          key={site}
          radius={12}
          label={ratingText(siteNames[site] ?? site, rating?.score ?? null, rating?.votes ?? null)}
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

/** What a screen reader says of a rating. */
export function ratingText(site: string, score: number | null, votes: number | null): string {
  // Without a score, or with votes null or 0, only the name is left. A score of 7.46 from 1200
  // people becomes 74.6, rounded to 75: "TMDB: 75%, 1200 votes".
  if (score === null || !votes) return site;
  return pick(
    `${site}: ${Math.round(score * 10)} %, ${votes} votos`,
    `${site}: ${Math.round(score * 10)}%, ${votes} votes`,
  );
}

/** A score of 0 to 10 in percent, and from how many people it comes; nothing when nobody has voted. */
export function ScoreLines({ score, votes }: { readonly score: number | null; readonly votes: number | null }) {
  // Votes of 0 hide even a given score, while null votes only mean that the count is unknown: 8.25
  // with null shows "83%" alone. A count without a score is shown alone as well.
  if (votes === 0 || (score === null && votes === null)) return null;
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
