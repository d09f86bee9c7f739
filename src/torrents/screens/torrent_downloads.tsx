/*
 * Shows the torrents of the queue as a scrolling list of tiles, or an empty state when there are
 * none. On mount it asks for the saved tasks to be restored and attaches the dialog for adding
 * torrents to the shared page object. The list follows just the ids and their order; each tile
 * follows its own task.
 */
import { useComputed } from "@preact/signals";
import type { ComponentChildren } from "preact";
import { useEffect, useRef } from "preact/hooks";
import { find } from "../../services/registry.ts";
import { AddIcon, EmptyState, PillButton, pick, TorrentIcon, useKeptScroll } from "../../ui_kit/index.ts";
import { torrentDownloadsPage } from "../engine/tasks/torrent_downloads_page.ts";
import { addTorrent } from "./add/add_torrent.tsx";
import { TaskTile } from "./tasks/task_tile.tsx";
import "./torrent_downloads.css";

/**
 * With showAddButton the button stays outside the scroller and is there at all times. Without it,
 * the button appears in the empty state and is gone once there is a torrent.
 */
interface TorrentDownloadsProps {
  /** Above the torrents; scrolls with them. */
  readonly children?: ComponentChildren;
  readonly showAddButton: boolean;
  readonly offersCast: boolean;
}

/** All torrents of the queue. */
export function TorrentDownloads({ children, showAddButton, offersCast }: TorrentDownloadsProps) {
  const downloads = find("torrentDownloads");
  const scroller = useRef<HTMLDivElement>(null);
  useKeptScroll(scroller, "torrents");
  useEffect(() => {
    // Not awaited: the list is drawn at once and fills when the tasks signal changes.
    void downloads.restoreTorrentTasks();
    // What attach returns becomes the cleanup of the effect, which runs on unmount or when the
    // service changes.
    return torrentDownloadsPage.attach(addTorrent);
  }, [downloads]);
  // As a text, so that progress doesn't count as a change of the list
  const ids = useComputed(() => downloads.tasks.value.map(({ id }) => id).join("\n")).value;
  // Ids "a" and "b" become "a\nb" and are split again below, so an id must not contain a line
  // break. The empty text is tested first because splitting it would give one tile with an empty
  // id.
  return (
    <div class="torrent-downloads" data-has-button={showAddButton || undefined}>
      <div ref={scroller} class="torrent-downloads__scroller">
        <div class="torrent-downloads__content" data-empty={ids === "" || undefined}>
          {children}
          {ids === "" ? (
            <EmptyState
              icon={TorrentIcon}
              title={pick(
                "No hay descargas torrent. Agrega un magnet o archivo .torrent.",
                "No torrent downloads. Add a magnet or .torrent file.",
              )}
            >
              {!showAddButton && <AddButton />}
            </EmptyState>
          ) : (
            ids.split("\n").map((id) => <TaskTile key={id} id={id} offersCast={offersCast} />)
          )}
        </div>
      </div>
      {showAddButton && <AddButton class="torrent-downloads__add" />}
    </div>
  );
}

/**
 * Shared by both places; the optional class is what sets the one outside the scroller apart.
 */
function AddButton(props: { readonly class?: string }) {
  return (
    <PillButton
      {...props}
      look="filled"
      icon={AddIcon}
      viewKey="new-torrent"
      label={pick("Agregar torrent", "Add torrent")}
      onTap={() => void addTorrent()}
    />
  );
}
