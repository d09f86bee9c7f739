/*
 * Asks the user to accept the network load of downloads and stores a yes in the preferences. A
 * stored yes lets later calls through without a dialog, unless the caller forces the question. A
 * refusal is not stored, so the next call asks again, and refusing a forced question leaves an
 * earlier yes in place.
 */
import { platform } from "../../platform/index.ts";
import { askYesOrNo, pick } from "../../ui_kit/index.ts";

const acceptedKey = "lumora.media_download.network_warning_accepted.v1";

/** Whether the user accepts what downloads do to the network, now or before; `force` asks again. */
export async function confirmDownloadNetworkUse({ force = false } = {}): Promise<boolean> {
  const { preferences } = platform();
  if (!force && (await preferences.getBool(acceptedKey))) return true;
  if (!(await networkUsageNoticeDialog())) return false;
  await preferences.setBool(acceptedKey, true);
  return true;
}

function networkUsageNoticeDialog(): Promise<boolean> {
  return askYesOrNo({
    title: () => pick("Uso de red de las descargas", "Download network usage"),
    // `pre-line` keeps the blank line between the two paragraphs of the text, which HTML would
    // otherwise fold into a space.
    content: () => <div style={{ whiteSpace: "pre-line" }}>{pick(spanish, english)}</div>,
    yes: () => pick("Continuar", "Continue"),
    expectsYes: true,
  });
}

/**
 * Declared below its use, which works because the dialog reads it only when its content is drawn,
 * after the module has loaded.
 */
const spanish = `Las descargas HLS, DASH y torrent pueden generar muchas solicitudes. Algunos proveedores podrían limitar temporalmente tu red o dirección IP, sobre todo con varias descargas simultáneas.

Si una fuente sólo falla en tu conexión, prueba otra red o una VPN como WARP. Esto puede ayudar, pero no garantiza el acceso.`;

const english = `HLS, DASH, and torrent downloads can generate many requests. Some providers may temporarily limit your network or IP address, especially with multiple simultaneous downloads.

If a source only fails on your connection, try another network or a VPN such as WARP. This may help, but it does not guarantee access.`;
