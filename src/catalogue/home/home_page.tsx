import { find } from "../../services/registry.ts";
import { EmptyState, MovieIcon, pick } from "../../ui_kit/index.ts";

/** The catalogue of the current site. */
export function HomePage() {
  const site = find("appStateController").currentSite.value;
  if (!site) return null;
  return (
    <EmptyState
      icon={MovieIcon}
      title={pick("Todavía no hay nada que ver", "Nothing to watch yet")}
      text={pick(
        `Aquí aparecerán las películas y series de ${site.alias || site.name}.`,
        `The films and series of ${site.alias || site.name} will appear here.`,
      )}
    />
  );
}
