/*
 * Draws the cards for the download folder and for the stored data, and carries out their actions.
 * Both read the signals of the draft's `StoredData`, so a new folder, a refresh or a clearing
 * shows without any state of the cards' own. Clearing runs behind a confirmation that lists the
 * sizes, and its outcome is told in a snack bar if the settings dialog is still open. Failures in
 * choosing or opening a folder get a snack bar too, through `telling`.
 */
import { appName } from "../../../shared/app_name.ts";
import {
  askYesOrNo,
  DeleteIcon,
  DeleteSweepIcon,
  type DialogOptions,
  FolderOpenIcon,
  PillButton,
  pick,
  RefreshIcon,
  reasonText,
  showSnackBar,
} from "../../../ui_kit/index.ts";
import { formatTorrentSize } from "../../controls/torrent_texts.ts";
import { canOpenFolders, openDownloadFolder } from "../storage/player_storage.ts";
import type { StoredData } from "../storage/stored_data.ts";
import type { PlayerSettings } from "./player_settings.ts";

export interface SettingsDialog {
  readonly settings: PlayerSettings;
  /** Of the dialogs over it too. */
  readonly colors: DialogOptions<unknown>["colors"];
  /**
   * Asked after a wait, as clearing may end when the dialog is already closed.
   */
  readonly isShown: () => boolean;
}

/**
 * A function, so the language is chosen at each use and not once when the module loads.
 */
const unavailable = () => pick("No disponible", "Unavailable");

/** Null: unknown. */
export function formatStorageSize(bytes: number | null): string {
  // Zero is a known size and is formatted as one; only null gives the word for unknown.
  return bytes === null ? unavailable() : formatTorrentSize(bytes);
}

export function FolderCard({ settings }: SettingsDialog) {
  const { storage } = settings;
  const folder = storage.folder.value;
  const free = storage.freeBytes.value;
  // 5,368,709,120 free bytes read as "5.00 GiB". Null is tested first because dividing it would
  // show 0.00.
  const freeText = free === null ? unavailable() : `${(free / 2 ** 30).toFixed(2)} GiB`;
  return (
    <div class="storage-card">
      <p class="storage-card__path">{storage.folderLabel.value}</p>
      <div class="storage-card__space">
        <p>{`${pick("Espacio disponible", "Available space")}: ${freeText}`}</p>
        <PillButton
          small
          look="plain"
          icon={RefreshIcon}
          name={pick("Actualizar espacio", "Refresh space")}
          onTap={() => void storage.refreshFreeSpace()}
        />
      </div>
      <div class="storage-card__buttons">
        <PillButton
          small
          look="outlined"
          label={pick("Elegir carpeta", "Choose folder")}
          onTap={() => telling(settings.chooseFolder())}
        />
        {canOpenFolders() && (
          <PillButton
            small
            look="outlined"
            icon={FolderOpenIcon}
            label={pick("Abrir carpeta", "Open folder")}
            disabled={folder === null}
            onTap={() => folder !== null && telling(openDownloadFolder(folder))}
          />
        )}
      </div>
    </div>
  );
}

export function StorageCard(dialog: SettingsDialog) {
  const { storage } = dialog.settings;
  const [cache, downloads, isClearing] = [
    storage.cacheBytes.value,
    storage.downloadsBytes.value,
    storage.isClearing.value,
  ];
  // One unknown part makes the total unknown, which disables the clear button. The known part
  // alone would otherwise pass for the whole.
  const total = cache === null || downloads === null ? null : cache + downloads;
  return (
    <div class="storage-card">
      <h3>{`${pick("Total eliminable", "Total removable")}: ${formatStorageSize(total)}`}</h3>
      <p>{`${pick("Caché", "Cache")}: ${formatStorageSize(cache)}`}</p>
      <p>{`${pick("Descargas completas", "Complete downloads")}: ${formatStorageSize(downloads)}`}</p>
      <small>
        {pick(
          `Solo se eliminan datos administrados por ${appName}; tus configuraciones se conservan.`,
          `Only ${appName}-managed data is removed; your settings are preserved.`,
        )}
      </small>
      <div class="storage-card__buttons">
        <PillButton
          icon={DeleteSweepIcon}
          label={isClearing ? pick("Limpiando…", "Clearing…") : clearTitle()}
          busy={isClearing}
          disabled={total === null}
          onTap={() => void clearStoredData(dialog)}
        />
        <PillButton
          look="plain"
          icon={RefreshIcon}
          name={pick("Actualizar tamaños", "Refresh sizes")}
          disabled={isClearing}
          onTap={() => void storage.refreshSizes()}
        />
      </div>
    </div>
  );
}

async function clearStoredData({ settings: { storage }, colors, isShown }: SettingsDialog): Promise<void> {
  // Checked before asking, with `peek` since a tap handler needs no subscription. A running
  // clearing or a missing folder ends it without a message.
  if (storage.isClearing.peek() || storage.folder.peek() === null) return;
  const isSure = await askYesOrNo({
    icon: DeleteIcon,
    title: clearTitle(),
    colors,
    content: () => <p class="storage-card__question">{questionText(storage)}</p>,
    yes: () => pick("Borrar datos", "Delete data"),
    yesIcon: DeleteIcon,
    isDangerous: true,
  });
  if (!isSure) return;
  try {
    // The message uses the amount that `clear` answers, not the sizes shown in the question, which
    // may be older.
    const freed = formatStorageSize(await storage.clear());
    if (isShown()) showSnackBar({ text: pick(`Se liberaron ${freed}.`, `${freed} was freed.`) });
  } catch (error) {
    const text = pick("No se pudieron limpiar todos los datos: ", "Not all stored data could be cleared: ");
    if (isShown()) showSnackBar({ text: text + reasonText(error) });
  }
}

function questionText({ cacheBytes, downloadsBytes }: StoredData): string {
  // An unknown size counts as 0 here, so that the sum stays a number.
  const [cache, downloads] = [cacheBytes.value ?? 0, downloadsBytes.value ?? 0];
  // `map` also passes an index, which `formatStorageSize` ignores since it takes one parameter.
  const [ofCache, ofDownloads, total] = [cache, downloads, cache + downloads].map(formatStorageSize);
  return pick(
    `Se borrarán ${total} en total:\n\n• Caché del reproductor y torrents: ${ofCache}\n• Descargas completas: ${ofDownloads}\n\nLa reproducción actual se detendrá. No se borrarán la configuración ni las preferencias guardadas. ¿Estás seguro?`,
    `A total of ${total} will be deleted:\n\n• Player and torrent cache: ${ofCache}\n• Complete downloads: ${ofDownloads}\n\nCurrent playback will stop. Settings and saved preferences will not be deleted. Are you sure?`,
  );
}

const clearTitle = () => pick("Limpiar datos guardados", "Clear stored data");

/**
 * Tap handlers don't wait for their promise, so a rejection would go unhandled without this
 * `catch`. Success shows nothing.
 */
function telling(action: Promise<void>): void {
  action.catch((error) => showSnackBar({ text: reasonText(error) }));
}
