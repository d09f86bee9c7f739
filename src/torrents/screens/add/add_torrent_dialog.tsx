/*
 * Shows the dialog in which a torrent source is entered, looked up and adjusted before it is
 * added. All parts share one `NewTorrent`: they read its signals and pass what the user does back
 * to its methods. A source leads to `resolve`, whose result brings up the choices and turns the
 * main button from searching to downloading. That button then asks `confirm` for the task, and the
 * task closes the dialog as its answer. The model is closed once the dialog has ended.
 */
import { useLayoutEffect } from "preact/hooks";
import { useReadablePath } from "../../../player_kit/settings/use_readable_path.ts";
import { formatByteSize } from "../../../shared/file_size_text.ts";
import {
  AddIcon,
  CancelButton,
  DownloadIcon,
  FolderOpenIcon,
  LinkIcon,
  type OverlayHandle,
  PillButton,
  ProgressLine,
  pick,
  SearchIcon,
  SettingsSwitchRow,
  StorageIcon,
  showDialog,
  TextField,
  useFocusNode,
} from "../../../ui_kit/index.ts";
import { availableBytes } from "../../engine/tasks/storage_status.ts";
import type { NewTorrentTask } from "../../engine/tasks/torrent_downloads.ts";
import type { TorrentToAdd } from "../../engine/tasks/torrent_downloads_page.ts";
import { StorageFigures } from "../storage/storage_figures.tsx";
import { telling } from "../tasks/task_actions.ts";
import { localFileLabel, NewTorrent, sizeOrUnavailable } from "./new_torrent.ts";
import { chooseTorrentFiles } from "./torrent_file_selection_dialog.tsx";
import "./add_torrent_dialog.css";

/** Null when the user adds none. */
export async function showAddTorrentDialog(initial: TorrentToAdd): Promise<NewTorrentTask | null> {
  // With a source in `initial`, the lookup starts right here, before the dialog is shown. For the
  // same reason the field takes the focus only when that source is blank.
  const torrent = new NewTorrent(initial);
  const answer = await showDialog<NewTorrentTask>({
    icon: AddIcon,
    title: () => pick("Agregar torrent", "Add torrent"),
    class: "add-torrent",
    maxWidth: 668,
    dismissible: false,
    content: () => (
      <div class="add-torrent__content" data-focus-group="nearest">
        <SourceField torrent={torrent} hasFocus={!initial.source.trim()} />
        {torrent.isResolving.value && (
          <div class="add-torrent__wait" role="status">
            <ProgressLine />
            {pick("Obteniendo metadatos y lista de archivos…", "Resolving metadata and file list…")}
          </div>
        )}
        {torrent.error.value && (
          <p class="add-torrent__error" role="alert">
            {torrent.error.value}
          </p>
        )}
        {torrent.found.value && <Choices torrent={torrent} />}
      </div>
    ),
    actions: (dialog) => <Actions torrent={torrent} dialog={dialog} />,
  }).result;
  // Runs after a cancel as well as after a task: a lookup that is still under way is aborted, and
  // its late result is dropped.
  torrent.close();
  return answer;
}

/**
 * The text is locked during a lookup. `resolve` reads the source once at its start, so an edit in
 * between would leave the new text beside the metadata of the old one. The file button is disabled
 * for the same time, as it replaces the source too.
 */
function SourceField({ torrent, hasFocus }: { readonly torrent: NewTorrent; readonly hasFocus: boolean }) {
  const isResolving = torrent.isResolving.value;
  return (
    <TextField
      kind="url"
      label={pick("Magnet, URL o archivo .torrent", "Magnet, URL or .torrent file")}
      viewKey="torrent-source"
      leading={<LinkIcon size={20} aria-hidden="true" />}
      value={torrent.source.value}
      autofocus={hasFocus}
      readOnly={isResolving}
      onInput={(text) => torrent.enterSource(text)}
      onSubmit={() => void torrent.resolve()}
      trailing={
        <PillButton
          small
          look="plain"
          icon={FolderOpenIcon}
          name={localFileLabel()}
          disabled={isResolving}
          onTap={() => void telling(torrent.chooseLocalFile())}
        />
      }
    />
  );
}

/**
 * May be rendered only while `found` is set; the dialog checks that, and the `!` below relies on
 * it. As soon as the source is edited, `found` becomes null and these rows go away.
 */
function Choices({ torrent }: { readonly torrent: NewTorrent }) {
  const { metadata, directory } = torrent.found.value!;
  const { files } = metadata;
  const selection = torrent.selection.value;
  const readableDirectory = useReadablePath(directory);
  const selectFiles = async () => {
    // The current selection is where the second dialog starts. It answers null on cancel, and then
    // the selection here stays; with 12 files and 3 accepted, the row reads "3 of 12".
    const chosen = await chooseTorrentFiles(files, selection);
    if (chosen) torrent.select(chosen);
  };
  return (
    <div class="add-torrent__choices">
      <div>
        <h3 class="add-torrent__name">{torrent.name}</h3>
        <p class="add-torrent__facts">
          <span>{`${pick("Tamaño", "Size")} ${formatByteSize(torrent.selectedBytes.value)}`}</span>
          <span>{`${files.length} ${pick("archivos", "files")}`}</span>
        </p>
      </div>
      <div class="add-torrent__rows">
        <ChoiceRow
          title={pick("Guardar en", "Save to")}
          value={readableDirectory}
          action={pick("CAMBIAR", "CHANGE")}
          onTap={() => void telling(torrent.chooseDirectory())}
        />
      </div>
      <Capacity torrent={torrent} />
      <div class="add-torrent__rows">
        <ChoiceRow
          title={pick("Archivos seleccionados", "Selected files")}
          value={`${selection.size} ${pick("de", "of")} ${files.length}`}
          action={pick("SELECCIONAR", "SELECT")}
          onTap={() => void selectFiles()}
        />
        <SettingsSwitchRow
          title={pick("Descarga secuencial", "Sequential download")}
          isOn={torrent.isSequential.value}
          onChange={(isOn) => {
            // Written straight to the signal, since nothing else depends on it; `confirm` reads it
            // when the task is made.
            torrent.isSequential.value = isOn;
          }}
        />
        <SettingsSwitchRow
          title={pick("Iniciar cuando se añada", "Start when added")}
          isOn={torrent.startsNow.value}
          onChange={(isOn) => {
            torrent.startsNow.value = isOn;
          }}
        />
      </div>
    </div>
  );
}

interface ChoiceRowProps {
  readonly title: string;
  /**
   * The current state of the choice, shown under the title.
   */
  readonly value: string;
  readonly action: string;
  readonly onTap: () => void;
}

/**
 * The button's `name` joins action and title, as in "CHANGE: Save to", because "CHANGE" alone does
 * not tell what is changed.
 */
function ChoiceRow({ title, value, action, onTap }: ChoiceRowProps) {
  return (
    <div class="settings-row">
      <span class="settings-row__text">
        <span class="settings-row__title">{title}</span>
        <span class="settings-row__subtitle">{value}</span>
      </span>
      <PillButton small look="outlined" label={action} name={`${action}: ${title}`} onTap={onTap} />
    </div>
  );
}

/**
 * Shows nothing until a first storage status has arrived. Until then `fits` is true, so missing
 * figures do not block the download.
 */
function Capacity({ torrent }: { readonly torrent: NewTorrent }) {
  const storage = torrent.storage.value;
  if (!storage) return null;
  // One flag drives both the low mark and the warning, so they appear together. It follows the
  // selection: choosing fewer files can clear it without a new storage status.
  const isTooLittle = !torrent.fits.value;
  return (
    <StorageFigures
      icon={StorageIcon}
      title={pick("Capacidad de almacenamiento", "Storage capacity")}
      isLow={isTooLittle}
      warning={isTooLittle ? torrent.noRoomText() : null}
      figures={[
        [pick("Libre físico", "Physical free"), sizeOrUnavailable(storage.freeBytes)],
        [pick("Reservado por otras descargas", "Reserved by other downloads"), formatByteSize(storage.reservedBytes)],
        [
          pick("Disponible para este torrent", "Available for this torrent"),
          sizeOrUnavailable(availableBytes(storage)),
        ],
      ]}
    />
  );
}

interface ActionsProps {
  readonly torrent: NewTorrent;
  /**
   * Closing with a task makes it the dialog's answer; closing without one is a cancel.
   */
  readonly dialog: OverlayHandle<NewTorrentTask>;
}

/**
 * One button serves both steps. Before anything is found it starts the lookup and is not disabled,
 * even with an empty field, where `resolve` simply returns. Afterwards it downloads, and is
 * disabled while no file is selected or the selection does not fit.
 */
function Actions({ torrent, dialog }: ActionsProps) {
  const isResolving = torrent.isResolving.value;
  const isFound = torrent.found.value !== null;
  const next = useFocusNode();
  // A layout effect runs once the button is updated in the page. It depends on `isFound`, so the
  // focus moves when a lookup succeeds and not at each later change of the choices.
  useLayoutEffect(() => {
    // Most take a torrent as it is
    if (isFound) next.requestFocus();
  }, [isFound, next]);
  // On null the dialog stays open. When room is lacking, `confirm` has set the error text that the
  // content shows, so the user can choose fewer files or another folder.
  const download = async () => {
    const task = await torrent.confirm();
    if (task) dialog.close(task);
  };
  return (
    <>
      <CancelButton onTap={() => dialog.close()} />
      <PillButton
        look="filled"
        viewKey="add-torrent"
        focusNode={next}
        icon={isFound ? DownloadIcon : SearchIcon}
        label={isFound ? pick("Descargar", "Download") : pick("Continuar", "Continue")}
        busy={isResolving}
        disabled={isFound && !torrent.canDownload.value}
        onTap={() => void (isFound ? download() : torrent.resolve())}
      />
    </>
  );
}
