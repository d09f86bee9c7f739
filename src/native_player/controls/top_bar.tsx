/*
 * Draws the head of the controls from the current launch: titles, torrent facts and the buttons to
 * leave, lock and minimise. Leaving and minimising go through player.ask(), which either reports
 * them to the application or carries them out here.
 */
import { IconButton } from "../../player_kit/controls/icon_button.tsx";
import { BackIcon, LockIcon, MinimiseIcon, pick, UnlockIcon } from "../../ui_kit/index.ts";
import { usePlayer } from "./player_context.ts";
import { TorrentLine } from "./torrent_line.tsx";

export function TopBar() {
  const player = usePlayer();
  const { bars } = player;
  const launch = player.launch.value;
  // Nothing was opened yet, so there is no title to show.
  if (!launch) return null;
  // A locked player gets this button in place of the whole bar, so Back and Minimise can't be
  // pressed until it is unlocked.
  if (bars.isLocked.value) {
    const label = pick("Desbloquear", "Unlock");
    return (
      <button type="button" class="unlock-button" data-autofocus onClick={() => bars.lock(false)}>
        <UnlockIcon size={20} aria-hidden="true" /> {label}
      </button>
    );
  }
  // May be undefined when the index has no entry; the filter below then drops it, so no separator
  // is left over.
  const source = launch.sources[launch.currentSource];
  return (
    <header class="top-bar">
      <IconButton icon={BackIcon} label={pick("Volver", "Back")} press={() => player.ask("back")} />
      <div class="top-bar__titles">
        <h1>{launch.title}</h1>
        <p>{[launch.subtitle, source].filter(Boolean).join(" · ")}</p>
        <TorrentLine />
      </div>
      <IconButton
        class="only-touch"
        icon={LockIcon}
        label={pick("Bloquear controles", "Lock the controls")}
        press={() => bars.lock(true)}
      />
      <IconButton
        class="not-tv"
        icon={MinimiseIcon}
        label={pick("Minimizar", "Minimise")}
        press={() => player.ask("minimize")}
      />
    </header>
  );
}
