/*
 * Stands in for a sections page until its titles are there: a single loading grid, or for a home
 * two loading rows, which follow a heading and spotlight placeholder when not on a TV.
 */
import { find } from "../../services/registry.ts";
import { MediaGrid, pick } from "../../ui_kit/index.ts";
import "./sections_skeleton.css";

interface SectionsSkeletonProps {
  readonly form: "home" | "grid";
  readonly isCompact: boolean;
}

/** While the first titles are on their way. */
export function SectionsSkeleton({ form, isCompact }: SectionsSkeletonProps) {
  const label = pick("Cargando", "Loading");
  if (form === "grid") {
    return (
      <div class="sections-skeleton__grid">
        <MediaGrid form="sliver" items={[]} isLoading isCompact={isCompact} label={label} />
      </div>
    );
  }
  // The sections view shows no spotlight on a TV, so its placeholder is left out there too;
  // otherwise the rows would jump up when the titles come.
  return (
    <>
      {!find("appStateController").isTv && (
        <>
          <div class="sections-skeleton__heading skeleton" />
          <div class="sections-skeleton__spotlight skeleton" />
        </>
      )}
      {[1, 2].map((row) => (
        <div key={row} class="sections-skeleton__row">
          <div class="sections-skeleton__heading skeleton" />
          <MediaGrid form="row" items={[]} isLoading isCompact={isCompact} label={label} viewKey={`skeleton-${row}`} />
        </div>
      ))}
    </>
  );
}
