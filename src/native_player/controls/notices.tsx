/*
 * Draws what lies over the picture without being asked for: waiting, failure, the request for a
 * tap, the skip hint, a changed level and short messages. Notices decides from the playback's
 * signals and the announced status which of them appear, and the small views read the same player
 * again for their texts. A failure excludes both waiting and the tap, while the hint, level and
 * message are independent of it.
 */
import { LevelIndicator } from "../../player_kit/controls/notices/level_indicator.tsx";
import { lineText } from "../../player_kit/controls/notices/line_text.ts";
import { SkipHint } from "../../player_kit/controls/notices/skip_hint.tsx";
import { ErrorIcon, PlayIcon, ProgressRing, pick } from "../../ui_kit/index.ts";
import { useFirstFocus } from "./first_focus.ts";
import { usePlayer } from "./player_context.ts";
import { TorrentLine } from "./torrent_line.tsx";

/** What the player says by itself, over the picture. */
export function Notices() {
  const player = usePlayer();
  const { playback } = player;
  const status = player.announced.status.value;
  const error = playback.error.value;
  const { hasFailed } = player;
  // Names the level that was changed and also the signal to read it from; null shows no indicator.
  const kind = player.levels.changing.value;
  // An error that hasn't made the player fail still counts as waiting, so the ring stays up until
  // hasFailed says otherwise.
  const isWaiting =
    !hasFailed &&
    (playback.phase.value === "loading" ||
      playback.isBuffering.value ||
      status.phase === "switching" ||
      error !== null);
  return (
    <>
      {isWaiting && <Waiting />}
      {hasFailed && <Failure />}
      {playback.needsTap.value && !hasFailed && <TapToPlay />}
      <SkipHint scrubber={player.scrubber} />
      {kind && <LevelIndicator kind={kind} level={player.levels[kind].value} />}
      {player.announced.message.value !== null && (
        <p class="message" role="status">
          {player.announced.message.value}
        </p>
      )}
    </>
  );
}

function Waiting() {
  const player = usePlayer();
  const { phase, message, detail } = player.announced.status.value;
  const line = lineText();
  // The line of text has precedence: the status's message and detail show only while switching and
  // without such a line.
  const isSwitching = phase === "switching" && line === null;
  return (
    <div class="waiting">
      <ProgressRing size={56} />
      <div class="waiting__texts">
        {line && <strong role="status">{line}</strong>}
        {isSwitching && message && <strong>{message}</strong>}
        {isSwitching && detail && <p>{detail}</p>}
        {!player.bars.areShown.value && <TorrentLine />}
      </div>
    </div>
  );
}

/**
 * Retry takes the focus when this mounts, unless a panel is open, and its data-autofocus lets the
 * arrow keys find it first later on. The way to other sources is offered only if the launch has
 * them.
 */
function Failure() {
  const player = usePlayer();
  const { phase, message, detail } = player.announced.status.value;
  const error = player.playback.error.value;
  const button = useFirstFocus();
  // Texts of a failed status go before the playback's own error, title and detail each by itself:
  // with a message but no detail, the title comes from the status and the paragraph from the
  // error.
  const title =
    phase === "failed" && message ? message : pick("No se puede reproducir el video", "Video can't be played");
  return (
    <div class="failure" role="alert">
      <ErrorIcon size={44} aria-hidden="true" />
      <strong>{title}</strong>
      <p>{(phase === "failed" && detail) || error?.message}</p>
      <div class="failure__buttons">
        <button ref={button} type="button" class="main-button" data-autofocus onClick={() => player.ask("retry")}>
          {pick("Reintentar", "Retry")}
        </button>
        {player.launch.value?.hasSources && (
          <button type="button" class="plain-button" onClick={() => player.bars.open("sources")}>
            {pick("Otra fuente", "Another source")}
          </button>
        )}
        <button type="button" class="plain-button" onClick={() => player.ask("back")}>
          {pick("Salir", "Leave")}
        </button>
      </div>
    </div>
  );
}

/** Browsers keep a page silent until it was touched. */
function TapToPlay() {
  // The click is the user's gesture that browsers ask for, so play is called straight from its
  // handler and not after some other wait.
  const { playback } = usePlayer();
  // Changes only the wording; OK on a remote control reaches the button as a click.
  const isTv = document.documentElement.dataset.device === "tv";
  return (
    <button type="button" class="tap-to-play" onClick={() => void playback.play()}>
      <PlayIcon size={40} aria-hidden="true" />
      {isTv ? pick("Pulsa OK para reproducir", "Press OK to play") : pick("Toca para reproducir", "Tap to play")}
    </button>
  );
}
