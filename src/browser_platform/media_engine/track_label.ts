import type { AudioTrack, SubtitleTrack } from "../../shared/media_service/index.ts";
import { audienceMarks } from "../../shared/track_audience.ts";
import { pick } from "../../ui_kit/index.ts";

/** Says for whom a track is, also where only a mark in the file tells it. */
export function labelOfTrack({ label, audience }: Pick<AudioTrack | SubtitleTrack, "label" | "audience">) {
  if (audience === null || audienceMarks[audience].test(label ?? "")) return label;
  const told = audience === "deaf" ? pick("Para sordos", "SDH") : pick("Comentarios", "Commentary");
  return label === null ? told : `${label} (${told})`;
}
