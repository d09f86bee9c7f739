/*
 * Fills a page with an embedded player and a back button that closes the page. The frame's sandbox
 * lets the player run scripts and keep its own origin; popups aren't among the permissions listed,
 * so the browser blocks them.
 */
import { usePage } from "../../navigation/page_stack.tsx";
import { BackIcon, PillButton, pick } from "../../ui_kit/index.ts";
import { trailerPlayerUrl } from "../sections/outside_addresses.ts";
import "./trailer_player_page.css";

/** The video site's own player, for a trailer whose video couldn't be found. */
export function TrailerPlayerPage() {
  const page = usePage();
  // Page arguments can be of any type; only a text is taken as the key.
  const key = typeof page.arguments === "string" ? page.arguments : "";
  return (
    <main class="trailer-player">
      <PillButton
        class="trailer-player__back"
        icon={BackIcon}
        name={pick("Atrás", "Back")}
        onTap={() => page.close()}
      />
      <iframe
        class="trailer-player__frame"
        src={trailerPlayerUrl(key)}
        title={pick("Tráiler", "Trailer")}
        allow="autoplay; encrypted-media; fullscreen; picture-in-picture"
        sandbox="allow-scripts allow-same-origin allow-presentation"
        referrerpolicy="strict-origin-when-cross-origin"
      />
    </main>
  );
}
