/*
 * Presents an update decision and lets the user install it, put it off or leave. An
 * `UpdateInstallation` does the work and exposes a status and a progress; the page turns these
 * into a text, a progress line and the buttons that fit. The update button shows in every status
 * but downloading and installed, so it also serves as the retry. Whether the update is forced
 * changes the wording and how the back action leaves, while a null `onPostpone` hides the button
 * for later.
 */
import { useEffect, useState } from "preact/hooks";
import { platform } from "../../platform/index.ts";
import { find } from "../../services/registry.ts";
import type { AppUpdateDecision } from "../../shared/app_update.ts";
import {
  DownloadIcon,
  NewReleaseIcon,
  PageScaffold,
  PillButton,
  ProgressLine,
  pick,
  SystemUpdateIcon,
} from "../../ui_kit/index.ts";
import { confirmExit } from "../confirm_exit.ts";
import { openUriExternally } from "../open_externally.ts";
import type { AppUpdater } from "./app_updater.ts";
import { dismissUpdate } from "./decide_app_update.ts";
import { UpdateInstallation, type UpdateStatus } from "./update_installation.ts";
import "./app_update_page.css";

interface AppUpdatePageProps {
  readonly decision: AppUpdateDecision;
  readonly updater: AppUpdater;
  /** Goes on without the update; null for one that can't be put off. */
  readonly onPostpone: (() => void) | null;
}

export function AppUpdatePage({ decision, updater, onPostpone }: AppUpdatePageProps) {
  // The initializer runs on the first render only, so status and progress survive later ones. A
  // different `decision` passed to the mounted page would not replace the installation.
  const [installation] = useState(() => new UpdateInstallation(decision, updater));
  // The inner function runs when the page is unmounted and ends the installation with it.
  useEffect(() => () => installation.dispose(), []);
  // What `onBack` returns becomes the effect's cleanup. The empty list registers the handler once,
  // for the decision of the first render.
  useEffect(() => find("navigator").onBack({ name: "update", priority: 10, handle: leaveApplication(decision) }), []);

  const isForced = decision.kind === "forced";
  // Text, progress line and buttons all derive from these two values, so they agree within one
  // render.
  const status = installation.status.value;
  const progress = installation.progress.value;
  // The decision's own address wins over that of the package. The browser button also asks for
  // `decision.apk`, so a decision that has only a `url` doesn't get that button.
  const browserAddress = decision.url ?? decision.apk?.url ?? null;
  const IconView = isForced ? SystemUpdateIcon : NewReleaseIcon;
  return (
    <PageScaffold scrolls>
      <div class="app-update">
        <IconView class="app-update__icon" size={56} aria-hidden="true" />
        <h1 class="app-update__title">
          {isForced
            ? pick("Actualización necesaria", "Update required")
            : pick("Nueva versión disponible", "New version available")}
        </h1>
        {decision.versionName && <p class="app-update__version">{decision.versionName}</p>}
        <p class="app-update__status" role="status">
          {statusText(status, isForced, progress)}
        </p>
        {status === "idle" && decision.notes && <p class="app-update__notes">{decision.notes}</p>}
        <div class="app-update__actions">
          {status === "downloading" && <ProgressLine value={progress === 1 ? null : progress} />}
          {status === "installed" && (
            <PillButton
              look="filled"
              label={pick("Cerrar la aplicación", "Close the app")}
              autofocus
              onTap={() => void platform().lifecycle.requestExit()}
            />
          )}
          {status !== "downloading" && status !== "installed" && (
            <PillButton
              look="filled"
              icon={DownloadIcon}
              label={pick("Actualizar", "Update")}
              viewKey="appUpdateNow"
              autofocus
              onTap={() => void installation.startUpdate()}
            />
          )}
          {status === "needsPermission" && (
            <PillButton
              label={pick("Abrir ajustes", "Open settings")}
              onTap={() => void updater.openInstallSettings()}
            />
          )}
          {decision.apk && browserAddress && (status === "failed" || status === "corrupt") && (
            <PillButton
              label={pick("Descargar desde el navegador", "Download in the browser")}
              onTap={() => void openUriExternally(browserAddress)}
            />
          )}
          {onPostpone && status !== "downloading" && (
            <PillButton
              look="plain"
              label={pick("Más tarde", "Later")}
              viewKey="appUpdateLater"
              onTap={async () => {
                // The version is stored before the start goes on. `dismissUpdate` swallows a
                // failed write, so `onPostpone` runs even then, and the same update can be offered
                // again next time.
                await dismissUpdate(decision);
                onPostpone();
              }}
            />
          )}
        </div>
      </div>
    </PageScaffold>
  );
}

/** Nothing lies below this page. */
function leaveApplication({ kind }: AppUpdateDecision): () => boolean {
  // Both ways answer true at once, without waiting for the exit or for the user's answer.
  return () => {
    // A forced update leaves nothing to go back to, so the application closes without asking; an
    // optional one asks first.
    if (kind === "forced") void platform().lifecycle.requestExit();
    else confirmExit();
    return true;
  };
}

function statusText(status: UpdateStatus, isForced: boolean, progress: number | null): string {
  // Progress is a fraction: 0.426 gives "43 %". Null means that no share is known, and the text
  // then ends after the dots.
  const percent = progress === null ? "" : `${Math.round(progress * 100)} %`;
  // There is no default case, so a status added to `UpdateStatus` makes the compiler complain
  // about a missing return here.
  switch (status) {
    case "idle":
      return isForced
        ? pick(
            "Esta versión ya no funciona. Instala la nueva para seguir usando la app.",
            "This version no longer works. Install the new one to keep using the app.",
          )
        : pick(
            "Hay una versión nueva con mejoras y correcciones.",
            "A new version with improvements and fixes is available.",
          );
    // A progress of 1 still belongs to this status: all bytes are there, but the installation
    // isn't done. The progress line gets null at that point, as the remaining time can't be
    // measured.
    case "downloading":
      // What has come whole is checked and unpacked, which takes seconds.
      if (progress === 1) return pick("Instalando…", "Installing…");
      return pick(`Descargando… ${percent}`, `Downloading… ${percent}`);
    case "needsPermission":
      return pick(
        "Este equipo no permite instalar actualizaciones: lo impide el ajuste updatesAllowed, o la carpeta de datos no admite cambios.",
        "This computer doesn't allow updates: the setting updatesAllowed forbids them, or the data folder can't be changed.",
      );
    case "installed":
      return pick(
        "La versión nueva está lista. Cierra la aplicación y vuelve a abrirla.",
        "The new version is ready. Close the app and open it again.",
      );
    case "failed":
      return pick(
        "No se pudo descargar la actualización. Revisa la conexión y reintenta.",
        "The update could not be downloaded. Check your connection and retry.",
      );
    case "corrupt":
      return pick("El archivo descargado está dañado. Reintenta.", "The downloaded file is damaged. Retry.");
  }
}
