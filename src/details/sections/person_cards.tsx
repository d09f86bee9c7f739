/*
 * Shows the people of a title in two strips: the cast with portraits, and the crew with their
 * jobs. Each section makes its own controller, and the controller's signals draw it again once the
 * team has arrived. A tap on a person in either strip passes the title and that person on to
 * openPersonDetails.
 */
import { tmdbImageUrl } from "../../shared/items/index.ts";
import type { Item } from "../../shared/messages/index.ts";
import { AppImage, CastSkeletonRow, PersonIcon, pick, RoundedCard } from "../../ui_kit/index.ts";
import { catalogueTerm } from "../catalogue_terms.ts";
import { CardStrip } from "./card_strip.tsx";
import { ActorCreditsController, CrewCreditsController } from "./credits_controllers.ts";
import { openPersonDetails } from "./open_person_details.ts";
import { useSectionController } from "./use_section_controller.ts";
import "./person_cards.css";

interface CreditsProps {
  readonly item: Item;
}

/** The cast; its room is kept free while it loads. */
export function ActorCreditsRow({ item }: CreditsProps) {
  const { team, loaded } = useSectionController(() => new ActorCreditsController(item));
  const cast = team.value?.cast ?? [];
  // An empty cast has two meanings, which loaded tells apart: the skeleton stands while the load
  // runs, and nothing is drawn once it has ended, be it with a failure or with an empty list.
  if (cast.length === 0) return loaded.value ? null : <CastSkeletonRow />;
  // The list key joins id and position, so it stays unique when one person has two roles: id 7 at
  // places 0 and 3 gives "7 0" and "7 3".
  return (
    <CardStrip viewKey="cast">
      {cast.map((member, index) => (
        <button
          key={`${member.id} ${index}`}
          type="button"
          class="actor-card"
          onClick={() => openPersonDetails(item, member)}
        >
          <Portrait path={member.profilePath} />
          <span class="actor-card__name">{member.name}</span>
          <span class="actor-card__role">{member.character}</span>
        </button>
      ))}
    </CardStrip>
  );
}

/**
 * A null or empty path is passed on as it is instead of being built into an address. The person
 * icon is the view handed over for a picture that fails.
 */
function Portrait({ path }: { readonly path: string | null }) {
  return (
    <AppImage
      class="actor-card__portrait"
      src={path && tmdbImageUrl(path, "w220_and_h330_face")}
      errorView={
        <span class="actor-card__nobody">
          <PersonIcon size={34} strokeWidth={1.5} aria-hidden="true" />
        </span>
      }
    />
  );
}

export function FeaturedTeamSection({ item }: CreditsProps) {
  // loaded isn't read here: the crew has no placeholder, so this section takes up no room until
  // there is somebody to show.
  const { team } = useSectionController(() => new CrewCreditsController(item));
  const crew = team.value?.crew ?? [];
  if (crew.length === 0) return null;
  return (
    <CardStrip title={pick("Equipo destacado", "Featured team")} viewKey="team">
      {crew.map((member, index) => (
        <RoundedCard
          key={`${member.id} ${index}`}
          radius={12}
          style={{ minWidth: "132px", padding: "12px 16px" }}
          onTap={() => openPersonDetails(item, member)}
        >
          <span class="crew-card__name">{member.name}</span>
          <span class="crew-card__job">{member.job && catalogueTerm(member.job)}</span>
        </RoundedCard>
      ))}
    </CardStrip>
  );
}
