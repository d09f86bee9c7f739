/*
 * Wraps MediaListCard for the episode that plays and lays a badge over its picture. The caller's
 * props are spread first, so the class, label and isCurrent set here win over them.
 */
import { PlayIcon } from "../icons.ts";
import { pick } from "../texts/app_localizations.ts";
import { MediaListCard, type MediaListCardProps } from "./media_list_card.tsx";
import "./now_playing_card.css";

/** The card of the episode that plays. */
export function NowPlayingCard(props: MediaListCardProps) {
  const { title } = props.item;
  return (
    <MediaListCard
      {...props}
      class="now-playing-card"
      label={`${pick("Episodio en reproducción", "Playing episode")}: ${title}`}
      isCurrent
    >
      <span class="now-playing-card__badge">
        <PlayIcon size={10} aria-hidden="true" />
        {pick("REPRODUCIENDO", "PLAYING")}
      </span>
    </MediaListCard>
  );
}
