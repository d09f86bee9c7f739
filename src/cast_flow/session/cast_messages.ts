/*
 * Shows snack bars about casting, in Spanish or English, above an inset that is read anew for each
 * of them. The notice that this device passes the film on is tried once per instance, and a stored
 * setting can suppress it. Its handle is kept so that it can be closed later.
 */
import { platform } from "../../platform/index.ts";
import { find } from "../../services/registry.ts";
import { CastIcon, pick, type SnackBarHandle, type SnackBarOptions, showSnackBar } from "../../ui_kit/index.ts";

const proxyNoticeKey = "castProxyNoticeHidden";

/** Messages that stand above the cast bars. */
export class CastMessages {
  readonly #bottomInset: () => number;
  #hasNoticedProxy = false;
  #proxyNotice: SnackBarHandle | null = null;

  constructor(bottomInset: () => number) {
    this.#bottomInset = bottomInset;
  }

  showCastSnackBar(text: string, options: Omit<SnackBarOptions, "text" | "bottomInset"> = {}): SnackBarHandle {
    return showSnackBar({ text, ...options, bottomInset: this.#bottomInset() });
  }

  showNoOtherSource(): void {
    const text = pick("No se encontró otra fuente compatible.", "No other compatible source was found.");
    this.showCastSnackBar(text, { icon: CastIcon, durationMs: 6000 });
  }

  /**
   * The handle goes to the caller and is not kept here, so closing this bar from code is up to the
   * caller.
   */
  showCastLossNotice(continueHere: () => void): SnackBarHandle {
    return this.showCastSnackBar(pick("La transmisión se desconectó.", "The cast disconnected."), {
      action: { label: pick("Continuar aquí", "Continue here"), run: continueHere },
      keep: true,
    });
  }

  /** Nothing is passed on any more. */
  hideProxyNotice(): void {
    this.#proxyNotice?.close();
  }

  /** Once in a run, unless the user doesn't want to see it again. */
  async showProxyNoticeOnce(): Promise<void> {
    if (this.#hasNoticedProxy) return;
    // Set before the stored setting is awaited, or a second call during that read would show a
    // second notice.
    this.#hasNoticedProxy = true;
    const box = find("persistentBox");
    // A failed read counts as not hidden, so the notice appears; only a stored true holds it back.
    if ((await box.get(proxyNoticeKey).catch(() => null)) === true) return;
    this.#proxyNotice = this.showCastSnackBar(passedOnText(), {
      action: {
        label: pick("No volver a mostrar", "Don't show again"),
        // Only this action stores the wish; hideProxyNotice closes the bar without storing
        // anything.
        run: () => void box.set(proxyNoticeKey, true),
      },
      keep: true,
    });
  }
}

function passedOnText(): string {
  // A user agent that matches none of these names gets the text for computers.
  if (/Android|iPhone|iPad|Mobile/.test(platform().device.userAgent)) {
    return pick(
      "Esta fuente se transmite mediante tu teléfono. Mantén Lumora abierta y no la cierres desde aplicaciones recientes mientras se reproduce en el receptor.",
      "This source is cast through your phone. Keep Lumora open and do not close it from recent apps while it plays on the receiver.",
    );
  }
  return pick(
    "Esta fuente se transmite mediante este equipo. Lumora tiene que seguir en marcha aquí mientras se reproduce en el receptor.",
    "This source is cast through this computer. Lumora has to keep running here while it plays on the receiver.",
  );
}
