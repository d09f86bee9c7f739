/*
 * Draws one torrent of the queue as a card with its state, progress, actions and a menu. The tile
 * gets an id and follows the task through a signal, from which it derives smaller signals. Those
 * read with .value during render redraw the whole tile when their result changes; name, details
 * and status are put into the markup as signals and update their own text. Taps fetch the task as
 * it is at that moment and pass it to the action functions.
 */
import { type ReadonlySignal, useComputed } from "@preact/signals";
import { canOpenFolders } from "../../../player_kit/settings/storage/player_storage.ts";
import {
  CastIcon,
  DeleteIcon,
  ExcludedIcon,
  FolderIcon,
  FolderOpenIcon,
  type Icon,
  LinkIcon,
  MenuButton,
  type MenuEntry,
  MoreIcon,
  PauseIcon,
  PillButton,
  PlayCircleIcon,
  PlayIcon,
  ProgressLine,
  pick,
  RefreshIcon,
} from "../../../ui_kit/index.ts";
import { isActive } from "../../engine/tasks/task_values.ts";
import type { TorrentDownloadTask } from "../../engine/tasks/torrent_download_task.ts";
import { failedTaskText } from "../../engine/torrent_fault_text.ts";
import { useSelectedFiles, useTask } from "../follow_task.ts";
import { openTaskDetails } from "../open_task_details.ts";
import { confirmRemoveTask } from "./confirm_remove_task.tsx";
import { castFromTask, copyMagnetLink, openTaskFolder, pauseTask, playFromTask, resumeTask } from "./task_actions.ts";
import { detailLine, shownProgress, stateIcon, statusLine } from "./task_texts.ts";
import "../../../ui_kit/cards/download_card.css";
import "./task_tile.css";

/**
 * The tile takes an id rather than a task, so its props stay equal while the download goes on.
 * offersCast also travels on to the details page.
 */
interface TaskTileProps {
  readonly id: string;
  readonly offersCast: boolean;
}

/** One torrent in the list. What changes while it downloads is drawn alone, without the rest of the tile. */
export function TaskTile({ id, offersCast }: TaskTileProps) {
  const task = useTask(id);
  // The computed matters: reading task.value.state directly would redraw the tile with each
  // progress change, while this does so when the state itself differs.
  const state = useComputed(() => task.value?.state).value;
  // A move between two active states leaves this true and causes no redraw by itself.
  const isPausable = useComputed(() => task.value !== null && isActive(task.value)).value;
  const files = useSelectedFiles(task);
  const canPlay = useComputed(() => files.value.some(({ isVideo }) => isVideo)).value;
  // Left as a signal, since just the computation of hasFilms needs it. A newly finished file
  // redraws the tile only if that answer changes.
  const finished = useComputed(() => task.value?.completedFileIndexes);
  const hasFilms = useComputed(() =>
    files.value.some(({ isVideo, index }) => isVideo && finished.value?.has(index)),
  ).value;
  // No .value at the end here: the signal itself goes into the markup, as do the two below.
  const name = useComputed(() => task.value?.displayName);
  const details = useComputed(() => task.value && detailLine(files.value.length, task.value));
  const status = useComputed(() => task.value && statusLine(task.value));
  // Read as a value, because the error paragraph comes and goes with it and its text passes
  // through failedTaskText.
  const error = useComputed(() => task.value?.errorMessage).value;
  // The task has left the queue. This return must stay below the hooks, which have to run in the
  // same order at each render.
  if (!state) return null;
  const StateIcon = stateIcon(state);
  // Both are needed: the screen must offer casting and at least one selected video must be
  // complete.
  const canCast = offersCast && hasFilms;
  // Wraps an action as a tap handler. peek gives the current task without subscribing, so a menu
  // opened earlier doesn't act on old data, and a tap after the task is gone does nothing.
  const on = (action: (task: TorrentDownloadTask) => unknown) => () => {
    const present = task.peek();
    if (present) void action(present);
  };
  // Handed to the button as a function, so building the entries is left to it. Play, open folder
  // and cast are present just when they can be used.
  const menu = (): MenuEntry[] => [
    {
      label: pick("Ver archivos", "View files"),
      icon: FolderIcon,
      run: on((task) => openTaskDetails(task, offersCast)),
    },
    ...(canPlay ? [{ label: pick("Reproducir", "Play"), icon: PlayCircleIcon, run: on(playFromTask) }] : []),
    ...(canOpenFolders()
      ? [{ label: pick("Abrir carpeta", "Open folder"), icon: FolderOpenIcon, run: on(openTaskFolder) }]
      : []),
    ...(canCast ? [{ label: pick("Enviar a TV", "Cast to TV"), icon: CastIcon, run: on(castFromTask) }] : []),
    { label: pick("Copiar enlace magnet", "Copy magnet link"), icon: LinkIcon, run: on(copyMagnetLink) },
    {
      label: pick("Quitar de la lista", "Remove from list"),
      icon: ExcludedIcon,
      startsGroup: true,
      run: on((task) => confirmRemoveTask(task, false)),
    },
    {
      label: pick("Eliminar también del disco", "Delete from disk"),
      icon: DeleteIcon,
      run: on((task) => confirmRemoveTask(task, true)),
    },
  ];
  // A paused or cancelled task offers Resume and a failed one Retry; both call resumeTask. A task
  // that waits or is done may show none of the three state buttons, depending on isPausable.
  return (
    <article class="task-tile download-card download-state" data-state={state} data-key={id}>
      <div class="task-tile__head">
        <button type="button" class="task-tile__open" onClick={on((task) => openTaskDetails(task, offersCast))}>
          <span class="download-card__state">
            <StateIcon size={24} aria-hidden="true" />
          </span>
          <span class="task-tile__texts">
            <span class="download-card__title">{name}</span>
            <span class="task-tile__details">{details}</span>
          </span>
        </button>
        <MenuButton icon={MoreIcon} name={pick("Más acciones", "More actions")} entries={menu} />
      </div>
      <Progress task={task} />
      <div class="download-card__foot">
        <p class="download-card__status">{status}</p>
        {isPausable && <Action icon={PauseIcon} name={pick("Pausar", "Pause")} onTap={on(pauseTask)} />}
        {(state === "paused" || state === "cancelled") && (
          <Action icon={PlayIcon} name={pick("Reanudar", "Resume")} onTap={on(resumeTask)} />
        )}
        {state === "failed" && <Action icon={RefreshIcon} name={pick("Reintentar", "Retry")} onTap={on(resumeTask)} />}
        {canPlay && (
          <PillButton
            small
            class="download-card__play"
            icon={PlayCircleIcon}
            label={pick("Reproducir", "Play")}
            name={pick("Reproducir", "Play")}
            onTap={on(playFromTask)}
          />
        )}
        {canCast && <Action icon={CastIcon} name={pick("Enviar a TV", "Cast to TV")} onTap={on(castFromTask)} />}
      </div>
      {error && <p class="download-card__error">{failedTaskText(error)}</p>}
    </article>
  );
}

interface ActionProps {
  readonly icon: Icon;
  readonly name: string;
  readonly onTap: () => void;
}

/**
 * The look comes before the spread; ActionProps has no such field, so callers can't override it by
 * type.
 */
function Action(props: ActionProps) {
  return <PillButton look="plain" {...props} />;
}

/**
 * A component of its own, so that reading progress.value redraws this bar and not the tile around
 * it.
 */
function Progress({ task }: { readonly task: ReadonlySignal<TorrentDownloadTask | null> }) {
  // Null stands for a task that is gone as well as for a size that isn't known.
  const progress = useComputed(() => task.value && shownProgress(task.value));
  return <ProgressLine value={progress.value} label={pick("Descargado", "Downloaded")} />;
}
