/*
 * Shows dialogs for choosing a path on the host and for managing the folders granted for media.
 * The host is asked to browse, and its answer lands in a signal from which the dialog's content
 * and buttons are drawn; a tap on a folder asks again, and a choice closes the dialog with its
 * path. Managing granted folders builds on the same chooser: a chosen folder is granted first, and
 * then the list is read anew from the host.
 */
import { signal } from "@preact/signals";
import { useLayoutEffect } from "preact/hooks";
import { channelNames } from "../shared/channel_names.ts";
import type { FolderView, ShownFiles } from "../shared/channels/folders.ts";
import type { PagePeer } from "../shared/channels/index.ts";
import {
  BackIcon,
  CancelButton,
  FocusTile,
  FolderIcon,
  type OverlayHandle,
  PillButton,
  pick,
  showDialog,
  useFocusNode,
  VideoFileIcon,
} from "../ui_kit/index.ts";
import "./folder_chooser.css";

export interface ChooserRequest {
  readonly title: string;
  /** "folders": the answer is a folder, else a file of that kind. */
  readonly show: ShownFiles;
  /** Where to begin; with one that is gone at the nearest folder that is there, and without one at the top. */
  readonly path?: string | null;
}

/** Lets the user choose a folder or a file of the host. Null: cancelled. */
export function choosePath(peer: PagePeer, { title, show, path = null }: ChooserRequest): Promise<string | null> {
  const view = signal<FolderView | null>(null);
  const failed = signal(false);
  // A failed request leaves the view as it was, so the user keeps the last folder that opened, now
  // with a message. The next success takes the message away again.
  const open = async (next: string | null, orAbove: boolean) => {
    try {
      view.value = await peer.call(channelNames.folders, "browse", { path: next, show, orAbove });
      failed.value = false;
    } catch {
      failed.value = true;
    }
  };
  // Not awaited: the dialog opens at once and stays without a view until the host answers. The
  // start may fall back to a folder above, whereas a tapped entry may not, so its failure is told.
  void open(path, true);

  const dialog = showDialog<string>({
    title,
    maxWidth: 560,
    content: (handle) => (
      <FolderContent
        view={view.value}
        show={show}
        failed={failed.value}
        open={(next) => void open(next, false)}
        goUp={() => void open(view.value?.parent ?? null, true)}
        choose={(file) => handle.close(file)}
      />
    ),
    // Only a folder needs a button to be chosen, since tapping one opens it; a file is chosen by
    // the tap itself. Before the first answer the view is null, which also keeps the button
    // disabled.
    actions: (handle) => (
      <>
        <CancelButton onTap={() => handle.close()} />
        {show === "folders" && (
          <PillButton
            look="filled"
            label={pick("Elegir esta carpeta", "Choose this folder")}
            disabled={!view.value?.canChoose}
            onTap={() => handle.close(view.value?.path)}
          />
        )}
      </>
    ),
  });
  return dialog.result;
}

interface FolderContentProps {
  readonly view: FolderView | null;
  readonly show: ShownFiles;
  readonly failed: boolean;
  open(path: string): void;
  goUp(): void;
  choose(file: string): void;
}

function FolderContent({ view, show, failed, open, goUp, choose }: FolderContentProps) {
  // A folder that opens takes the place of the button that led to it
  const first = useFocusNode();
  // Runs again only when the path changes, so a folder that failed to open leaves the focus where
  // it is. The first answer counts as a change even at the top, from undefined to null.
  useLayoutEffect(() => first.requestFocus(), [view?.path]);
  if (!view) return <div class="folder-chooser">{failed && pick("No se pudo abrir.", "It could not be opened.")}</div>;
  // Among folders the hint depends on whether this one can be chosen; among files it appears only
  // when the list is empty, and is otherwise false, which draws nothing.
  const hint = show === "folders" ? hintForFolder(view) : view.entries.length === 0 && nothingHere();
  return (
    <div class="folder-chooser">
      {view.path !== null && (
        <FocusTile key="up" focusNode={view.entries.length === 0 ? first : null} onTap={goUp}>
          <span class="folder-chooser__entry">
            <BackIcon size={20} aria-hidden="true" />
            <span class="folder-chooser__name">{pick("Atrás", "Back")}</span>
          </span>
        </FocusTile>
      )}
      <p class="folder-chooser__place">
        {failed ? pick("Esa carpeta no se pudo abrir.", "That folder could not be opened.") : view.path}
      </p>
      {hint && <p>{hint}</p>}
      {view.entries.map(({ path, name, isFolder }, place) => (
        <FocusTile
          key={path}
          focusNode={place === 0 ? first : null}
          onTap={() => (isFolder ? open(path) : choose(path))}
        >
          <span class="folder-chooser__entry">
            {isFolder ? <FolderIcon size={20} aria-hidden="true" /> : <VideoFileIcon size={20} aria-hidden="true" />}
            <span class="folder-chooser__name">{name}</span>
          </span>
        </FocusTile>
      ))}
    </div>
  );
}

function nothingHere(): string {
  return pick("Aquí no hay nada que elegir.", "There is nothing to choose here.");
}

/** Whether the folder itself can be chosen is told wherever it could be doubted; null where it couldn't. */
function hintForFolder({ path, canChoose, entries }: FolderView): string | null {
  // Has to come before the check of canChoose: the top has no path to return, and with canChoose
  // false it would otherwise be described as holding private data.
  if (path === null) return pick("Abre una carpeta para poder elegirla.", "Open a folder to be able to choose it.");
  if (!canChoose) {
    return pick(
      "Aquí hay también datos privados. Elige una carpeta de dentro.",
      "There is private data here too. Choose a folder inside this one.",
    );
  }
  // Reached only for a folder that can be chosen, so an empty list is no dead end here: the button
  // still takes the folder itself.
  return entries.length === 0
    ? pick("No hay más carpetas dentro de esta.", "There are no folders inside this one.")
    : null;
}

/** The folders whose media the library shows; each can be taken away, and further ones added. */
export function showApprovedFolders(peer: PagePeer): Promise<unknown> {
  const folders = signal<readonly string[]>([]);
  const load = async () => {
    folders.value = await peer.call(channelNames.folders, "granted", { use: "media" });
  };
  // The list is read again only after the host has confirmed the removal; asked for earlier, it
  // could still hold the folder.
  const remove = async (path: string) => {
    await peer.call(channelNames.folders, "revoke", { path, use: "media" });
    await load();
  };
  const add = async () => {
    // A cancelled choice changes nothing, so the list isn't asked for again.
    if (await approveFolder(peer)) await load();
  };
  void load();
  return showDialog({
    title: () => pick("Carpetas de la biblioteca", "Library folders"),
    maxWidth: 560,
    content: () => (
      <div class="folder-chooser">
        {folders.value.length === 0 && <p>{pick("Todavía no hay ninguna carpeta.", "There are no folders yet.")}</p>}
        {folders.value.map((path) => (
          <span key={path} class="folder-chooser__entry">
            <FolderIcon size={20} aria-hidden="true" />
            <span class="folder-chooser__name">{path}</span>
            <PillButton small look="outlined" label={pick("Quitar", "Remove")} onTap={() => void remove(path)} />
          </span>
        ))}
      </div>
    ),
    actions: (handle: OverlayHandle<void>) => (
      <>
        <PillButton label={pick("Añadir carpeta", "Add folder")} onTap={() => void add()} />
        <PillButton look="filled" label={pick("Listo", "Done")} onTap={() => handle.close()} />
      </>
    ),
  }).result;
}

/** Asks for a folder whose media the library may show. False: none was chosen. */
export async function approveFolder(peer: PagePeer): Promise<boolean> {
  // No path is passed on, so the choice begins at the top each time.
  const title = pick("Elige una carpeta con videos o música", "Choose a folder with videos or music");
  const path = await choosePath(peer, { title, show: "folders" });
  if (path === null) return false;
  // Awaited before the answer is true, so that a caller who then loads the list finds the grant
  // already made. A refusal by the host rejects instead of giving false.
  await peer.call(channelNames.folders, "grant", { path, use: "media" });
  return true;
}
