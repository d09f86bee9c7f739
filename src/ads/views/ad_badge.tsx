import "./ad_badge.css";

/** Says that this is no part of the catalogue. */
export function AdBadge() {
  return <span class="ad-badge">Ad</span>;
}
