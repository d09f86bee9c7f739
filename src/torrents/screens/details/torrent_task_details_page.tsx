/*
 * Shows one download, found by the id in the page's parameters, as a header and five tabs with
 * pause, resume and removal in the app bar. The task arrives as a signal that changes with each
 * report. The page itself reads only the name from it, while the parts that show changing values
 * sit in small wrappers that read the whole task. A report thus redraws those parts and leaves the
 * scaffold and tab bar alone.
 */
import { type ReadonlySignal, useComputed } from "@preact/signals";
import type { ComponentChildren } from "preact";
import { useEffect, useState } from "preact/hooks";
import { usePage } from "../../../navigation/page_stack.tsx";
import { canOpenFolders } from "../../../player_kit/settings/storage/player_storage.ts";
import { find } from "../../../services/registry.ts";
import {
  EmptyState,
  MenuButton,
  type MenuEntry,
  MoreIcon,
  PageAppBar,
  PageScaffold,
  PauseIcon,
  PillButton,
  PlayIcon,
  pick,
  TabBar,
  TabController,
  TabView,
  TorrentIcon,
} from "../../../ui_kit/index.ts";
import { isActive } from "../../engine/tasks/task_values.ts";
import type { TorrentDownloadTask } from "../../engine/tasks/torrent_download_task.ts";
import { useTask } from "../follow_task.ts";
import type { TaskDetailsArguments } from "../open_task_details.ts";
import { copyMagnetLink, openTaskFolder, pauseTask, resumeTask, telling } from "../tasks/task_actions.ts";
import { FilesTab } from "./files_tab.tsx";
import { GeneralTab } from "./general_tab.tsx";
import { PeersTab } from "./peers_tab.tsx";
import { PiecesTab } from "./pieces_tab.tsx";
import { StatusHeader } from "./status_header.tsx";
import { TrackersTab } from "./trackers_tab.tsx";
import "./torrent_task_details_page.css";

/** All that is known of one torrent download. */
export function TorrentTaskDetailsPage() {
  const page = usePage();
  // A page opened without arguments offers no casting.
  const { offersCast = false } = (page.arguments as TaskDetailsArguments | null) ?? {};
  const task = useTask(page.parameters.id ?? "");
  // Computed, so that the page is drawn again only when the name changes or the task comes or
  // goes. Reading the task's value here directly would redraw everything with each report.
  const name = useComputed(() => task.value?.displayName).value;
  // Made once and kept for the life of the page. The number must match the labels and views below.
  const [tabs] = useState(() => new TabController(5));
  // Asks for the stored tasks when the page appears, since it may be opened before they are
  // loaded. The controller is disposed of when the page goes.
  useEffect(() => {
    void find("torrentDownloads").restoreTorrentTasks();
    return () => tabs.dispose();
  }, [tabs]);
  // Undefined means that there is no task. The return has to stay below the hooks, which must run
  // in the same order on every draw.
  if (name === undefined) {
    return (
      <PageScaffold appBar={<PageAppBar title="Torrent" />}>
        <EmptyState icon={TorrentIcon} title={pick("La tarea ya no existe.", "Task not found.")} />
      </PageScaffold>
    );
  }
  const labels = [
    "GENERAL",
    pick("ARCHIVOS", "FILES"),
    "TRACKERS",
    pick("PARES", "PEERS"),
    pick("FRAGMENTOS", "PIECES"),
  ];
  // In the order of the labels, since both are matched by place. Each view gets the cast flag,
  // though only the files tab reads it.
  const views = [GeneralTab, FilesTab, TrackersTab, PeersTab, PiecesTab];
  return (
    <PageScaffold
      appBar={
        <PageAppBar
          title={name}
          actions={<Live task={task} draw={(present) => <Actions task={present} close={() => page.close()} />} />}
        />
      }
    >
      <div class="task-details">
        <Live task={task} draw={(present) => <StatusHeader task={present} />} />
        <TabBar controller={tabs} labels={labels} scrolls label="Torrent" />
        <div class="task-details__tabs">
          <TabView controller={tabs}>
            {views.map((View) => () => (
              <Live task={task} draw={(present) => <View task={present} offersCast={offersCast} />} />
            ))}
          </TabView>
        </div>
      </div>
    </PageScaffold>
  );
}

/**
 * Takes the signal, not its value: the read has to happen inside the wrapper for the wrapper alone
 * to be redrawn. While the task is null nothing is drawn.
 */
interface LiveProps {
  readonly task: ReadonlySignal<TorrentDownloadTask | null>;
  readonly draw: (task: TorrentDownloadTask) => ComponentChildren;
}

/** Drawn anew with each report of the download, without the page around it. */
function Live({ task, draw }: LiveProps) {
  return <>{task.value && draw(task.value)}</>;
}

function Actions({ task, close }: { readonly task: TorrentDownloadTask; readonly close: () => void }) {
  const isPausable = isActive(task);
  // The page closes only if the removal went through; otherwise it stays open on the task.
  const remove = async () => {
    if (await telling(find("torrentDownloads").removeTorrentTask(task.id, { deleteFiles: true }))) close();
  };
  // A function, so the entries are put together when the menu asks for them.
  const entries = (): MenuEntry[] => [
    ...(canOpenFolders()
      ? [{ label: pick("Abrir carpeta", "Open folder"), run: () => void openTaskFolder(task) }]
      : []),
    { label: pick("Copiar enlace magnet", "Copy magnet link"), run: () => void copyMagnetLink(task) },
    { label: pick("Eliminar torrent y datos", "Delete task and data"), run: () => void remove() },
  ];
  return (
    <>
      <PillButton
        look="plain"
        icon={isPausable ? PauseIcon : PlayIcon}
        disabled={task.state === "completed"}
        name={isPausable ? pick("Pausar", "Pause") : pick("Reanudar", "Resume")}
        onTap={() => void (isPausable ? pauseTask(task) : resumeTask(task))}
      />
      <MenuButton icon={MoreIcon} name={pick("Más acciones", "More actions")} entries={entries} />
    </>
  );
}
