import { HomePage } from "../../catalogue/home/home_page.tsx";
import { find } from "../../services/registry.ts";

/** The catalogue, which already makes room for a site that was only just chosen. */
export function HomeDestination() {
  return <HomePage nextSiteId={find("mainLayoutController").nextSiteId.value} />;
}
