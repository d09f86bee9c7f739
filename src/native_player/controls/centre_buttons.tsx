/*
 * Draws the row in the middle of the picture: skip back, play or pause, skip on, with an episode
 * step at either end when the launch has episodes. It reads the player's signals while it renders,
 * so a change of phase, lock or episode steps draws it again, and its presses go back to the
 * player or the scrubber. When an episode has ended and another follows, a large button for the
 * next one joins the row and may take the focus.
 */
import { IconButton } from "../../player_kit/controls/icon_button.tsx";
import { PlayPauseButton } from "../../player_kit/controls/play_pause_button.tsx";
import { SkipButton } from "../../player_kit/controls/skip_button.tsx";
import { pick, SkipNextIcon, SkipPreviousIcon } from "../../ui_kit/index.ts";
import { useFirstFocus } from "./first_focus.ts";
import { usePlayer } from "./player_context.ts";

export function CentreButtons() {
  const player = usePlayer();
  const { playback, scrubber, bars } = player;
  const phase = playback.phase.value;
  // The middle is given up to a failure, to a status with a phase of its own, or to the button
  // that waits for a tap.
  const isTaken = phase === "failed" || player.announced.status.value.phase !== "none" || playback.needsTap.value;
  if (bars.isLocked.value || isTaken) return null;
  const steps = player.announced.episodeSteps.value;
  const hasEpisodes = player.launch.value?.hasEpisodes ?? false;
  const isPlaying = playback.isPlaying.value;
  // A live stream hides both skip buttons, while one that merely can't seek keeps them, disabled.
  const skipping = { hidden: playback.isLive, disabled: !scrubber.canSeek };
  return (
    <div class="centre" data-waiting={phase === "loading" || playback.isBuffering.value || undefined}>
      {hasEpisodes && (
        <IconButton
          icon={SkipPreviousIcon}
          label={pick("Episodio anterior", "Previous episode")}
          disabled={!steps.hasPrevious}
          press={() => player.stepEpisode(-1)}
        />
      )}
      <SkipButton {...skipping} direction={-1} press={() => scrubber.skip(-10)} />
      <PlayPauseButton isPlaying={isPlaying} isFinished={phase === "ended"} press={() => player.togglePlay()} />
      <SkipButton {...skipping} direction={1} press={() => scrubber.skip(10)} />
      {hasEpisodes && (
        <IconButton
          icon={SkipNextIcon}
          label={pick("Episodio siguiente", "Next episode")}
          disabled={!steps.hasNext}
          press={() => player.stepEpisode(1)}
        />
      )}
      {phase === "ended" && steps.hasNext && <NextEpisode />}
    </div>
  );
}

/** At the end of an episode most viewers want this one thing. */
function NextEpisode() {
  // Mounted only while the phase is "ended", so the focus effect, which runs once for each mount,
  // runs anew at the next ending.
  const player = usePlayer();
  const button = useFirstFocus();
  return (
    <button ref={button} type="button" class="main-button centre__next" onClick={() => player.stepEpisode(1)}>
      <SkipNextIcon size={20} aria-hidden="true" /> {pick("Episodio siguiente", "Next episode")}
    </button>
  );
}
