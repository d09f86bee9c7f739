/*
 * Builds the playback settings dialog around one `PlayerSettings` draft, which the sections edit
 * and the action row saves, discards or resets. The draft's signals drive the display: a progress
 * ring stands in for the sections while the settings load, and the buttons wait as well. The
 * number fields and the storage cards get the same draft, so one press of Save covers the changes
 * of all sections. The screen keyboard is followed for as long as the dialog is open, to make room
 * at the bottom.
 */
import { findOrNull } from "../../../services/registry.ts";
import { errorText, log } from "../../../shared/log.ts";
import {
  askYesOrNo,
  CancelButton,
  type OverlayHandle,
  PillButton,
  ProgressRing,
  pick,
  RestartIcon,
  SettingsIcon,
  SettingsSection,
  SettingsSwitchRow,
  showDialog,
} from "../../../ui_kit/index.ts";
import { dialogColors } from "../../controls/dark_colors.tsx";
import type { TarvixGlobalConfiguration } from "../global_configuration.ts";
import { torrentDownloadSettings } from "../torrent_download_settings.ts";
import { cacheFields, downloadFields, freeSpaceFields, NumberFields } from "./number_fields.tsx";
import { PlayerSettings } from "./player_settings.ts";
import { followScreenKeyboard } from "./screen_keyboard.ts";
import { FolderCard, type SettingsDialog, StorageCard } from "./storage_cards.tsx";
import "./player_settings_dialog.css";

/** Ends when it is closed. Nothing is stored before "Save", but what is cleared or restored. */
export async function showPlayerSettingsDialog(isOverFilm: boolean): Promise<void> {
  const settings = new PlayerSettings();
  const keyboard = followScreenKeyboard();
  const colors = isOverFilm ? dialogColors() : undefined;
  // Not awaited, so the dialog opens at once with its progress ring and fills in when `isLoading`
  // turns false.
  void settings.load();
  // `shown` is read only inside callbacks that run later, such as a tap on Cancel, because it has
  // no value until `showDialog` returns.
  const shown: OverlayHandle<void> = showDialog({
    icon: SettingsIcon,
    title: () => pick("Configuración de reproducción", "Playback settings"),
    hasCloseButton: true,
    class: "player-settings",
    maxWidth: 720,
    colors,
    content: () => (
      <Content dialog={{ settings, colors, isShown: () => shown.isOpen }} coveredHeight={keyboard.height.value} />
    ),
    // There are no buttons while loading: Save would otherwise store a draft that the loaded
    // configuration hasn't reached yet. They also give way where the keyboard leaves little
    // height.
    actions: () =>
      settings.isLoading.value || keyboard.leavesLittle.value ? null : (
        <Actions settings={settings} colors={colors} close={() => shown.close()} />
      ),
  });
  await shown.result;
  // The viewport listener would outlive the dialog if it weren't removed here.
  keyboard.stop();
}

function Content({ dialog, coveredHeight }: { readonly dialog: SettingsDialog; readonly coveredHeight: number }) {
  const { settings } = dialog;
  if (settings.isLoading.value) {
    return (
      <div class="player-settings__wait">
        <ProgressRing />
      </div>
    );
  }
  // The padding equals the covered height, so the last fields can still be scrolled above the
  // keyboard: 300 covered pixels give 300px, and none give 0px.
  return (
    <div class="player-settings__sections" style={{ paddingBottom: `${coveredHeight}px` }}>
      {torrentDownloadSettings.areShown && (
        <>
          <TorrentDownloads dialog={dialog} />
          <DownloadManager settings={settings} />
        </>
      )}
      <SettingsSection title={pick("Caché de torrents", "Torrent cache")}>
        <p class="player-settings__note">
          {pick(
            "Esta es la única configuración usada para reproducir torrents. Si descargas el video completamente, estos límites controlan solo la caché temporal y no el tamaño del archivo final.",
            "This is the only configuration used for torrent playback. When downloading the complete video, these limits control only temporary cache, not the final file size.",
          )}
        </p>
        <NumberFields settings={settings} fields={cacheFields} />
      </SettingsSection>
      <SettingsSection title={pick("Almacenamiento", "Storage")}>
        <StorageCard {...dialog} />
      </SettingsSection>
    </div>
  );
}

function TorrentDownloads({ dialog }: { readonly dialog: SettingsDialog }) {
  const { settings } = dialog;
  // Reading `.value` subscribes the section, so a switch shows its new state after
  // `settings.change`. `torrent` is also the base that the subtitles switch spreads, as `change`
  // replaces nested objects whole.
  const { torrent, downloadCompleteTorrents } = settings.configuration.value;
  return (
    <SettingsSection title={pick("Descargas torrent", "Torrent downloads")}>
      <SettingsSwitchRow
        title={pick("Descargar video torrent completamente", "Download complete torrent video")}
        subtitle={pick(
          "Conserva el video y sus subtítulos en la carpeta elegida.",
          "Keeps the video and subtitles in the selected folder.",
        )}
        isOn={downloadCompleteTorrents}
        onChange={(isOn) => settings.change({ downloadCompleteTorrents: isOn })}
      />
      <FolderCard {...dialog} />
      <NumberFields settings={settings} fields={freeSpaceFields} />
      <SettingsSwitchRow
        title={pick("Buscar subtítulos incluidos en el torrent", "Discover subtitles included in the torrent")}
        subtitle={pick(
          "Se mostrarán mientras se descargan y se avisará cuando estén disponibles.",
          "They appear while downloading and you are notified when available.",
        )}
        isOn={torrent.discoverExternalSubtitles}
        onChange={(isOn) => settings.change({ torrent: { ...torrent, discoverExternalSubtitles: isOn } })}
      />
    </SettingsSection>
  );
}

/**
 * Limits `row` to these keys, so that a size such as `maxCache` can't be bound to a switch by
 * mistake.
 */
type DownloadSwitch = keyof Pick<
  TarvixGlobalConfiguration["torrentDownloads"],
  "enabled" | "autoResumeOnLaunch" | "keepCompletedTasks"
>;

function DownloadManager({ settings }: { readonly settings: PlayerSettings }) {
  const { torrentDownloads } = settings.configuration.value;
  // Null where no torrent storage is registered; the button for the download list is then left
  // out, while the switches and fields stay.
  const torrents = findOrNull("torrentStorage");
  // Each switch copies the whole `torrentDownloads` object and replaces one key: turning off
  // `enabled` passes on `autoResumeOnLaunch` and `keepCompletedTasks` unchanged.
  const row = (name: DownloadSwitch, title: string, subtitle?: string) => (
    <SettingsSwitchRow
      title={title}
      subtitle={subtitle}
      isOn={torrentDownloads[name]}
      onChange={(isOn) => settings.change({ torrentDownloads: { ...torrentDownloads, [name]: isOn } })}
    />
  );
  return (
    <SettingsSection title={pick("Administrador de descargas torrent", "Torrent download manager")}>
      {row(
        "enabled",
        pick("Habilitar cola de descargas generales", "Enable general download queue"),
        pick(
          "Una descarga activa a la vez; cede el motor cuando reproduces un torrent.",
          "One active download at a time; yields the engine during torrent playback.",
        ),
      )}
      {row("autoResumeOnLaunch", pick("Reanudar cola al abrir la aplicación", "Resume queue when the app starts"))}
      {row("keepCompletedTasks", pick("Conservar tareas completadas en la lista", "Keep completed tasks in the list"))}
      <NumberFields settings={settings} fields={downloadFields} />
      {torrents && (
        <div class="player-settings__more">
          <PillButton
            look="outlined"
            label={pick("Abrir lista de descargas", "Open download list")}
            onTap={() => torrents.showTorrentDownloads()}
          />
        </div>
      )}
    </SettingsSection>
  );
}

interface ActionsProps extends Pick<SettingsDialog, "settings" | "colors"> {
  readonly close: () => void;
}

/**
 * Cancel calls `close` directly, so the draft is dropped without being stored. Restoring the
 * defaults leaves the dialog open, with the default values in its fields.
 */
function Actions({ settings, colors, close }: ActionsProps) {
  const save = async () => {
    try {
      await settings.save();
      // Reached only once storing has succeeded. After a failure the dialog stays open with the
      // draft intact, so Save can be pressed again.
      close();
    } catch (error) {
      log(`Unable to store the playback settings: ${errorText(error)}`);
    }
  };
  return (
    <>
      <PillButton
        look="plain"
        icon={RestartIcon}
        label={pick("Restaurar predeterminados", "Restore defaults")}
        onTap={() => void restoreDefaultSettings(settings, colors)}
      />
      <span class="player-settings__end">
        <CancelButton onTap={close} />
        <PillButton look="filled" label={pick("Guardar", "Save")} onTap={() => void save()} />
      </span>
    </>
  );
}

/**
 * Asks first because a yes takes effect without Save; pressing Cancel in the settings dialog
 * afterwards doesn't bring the old values back. `colors` makes the question match the dialog
 * beneath it.
 */
async function restoreDefaultSettings(settings: PlayerSettings, colors: SettingsDialog["colors"]): Promise<void> {
  const isSure = await askYesOrNo({
    title: pick("Restaurar configuración", "Restore settings"),
    colors,
    content: () =>
      pick(
        "Se reemplazarán todas las configuraciones globales por sus valores predeterminados.",
        "All global settings will be replaced with their default values.",
      ),
    yes: () => pick("Restaurar", "Restore"),
  });
  if (isSure) await settings.restoreDefaults();
}
