/*
 * Draws a fixed row of six placeholders, each a portrait and two bars for text, hidden from screen
 * readers because they say nothing about the cast.
 */
import "./cast_skeleton_row.css";

/** Six people, while the cast loads. */
export function CastSkeletonRow() {
  return (
    <div class="cast-skeleton-row" aria-hidden="true">
      {Array.from({ length: 6 }, (_, index) => (
        <div key={index} class="cast-skeleton-row__person">
          <span class="skeleton cast-skeleton-row__portrait" />
          <span class="skeleton skeleton--text" style={{ width: "72px" }} />
          <span class="skeleton skeleton--text" style={{ width: "48px" }} />
        </div>
      ))}
    </div>
  );
}
