/*
 * Listens to the controller's events and shows a warning that can be closed by hand and otherwise
 * goes after ten seconds. The last report is held in a signal, and null means that nothing is
 * shown. A new source takes the warning away, since it spoke of the film before.
 */
import { useSignal } from "@preact/signals";
import { useEffect } from "preact/hooks";
import type { JsonObject } from "../../../shared/json/ordered_json.ts";
import { CloseIcon, pick, WarningIcon } from "../../../ui_kit/index.ts";
import type { TarvixController } from "../../controller/tarvix_controller.ts";
import "./hardware_notice.css";

const shownMs = 10_000;

/** For a while, after the engine told that the device itself can't decode the film. */
export function HardwareNotice({ controller }: { readonly controller: TarvixController }) {
  const report = useSignal<Readonly<JsonObject> | null>(null);
  useEffect(() => {
    let timer: ReturnType<typeof setTimeout> | undefined;
    const stop = controller.listenToEvents(({ type, parameters }) => {
      if (type !== "hardwareDecoderUnsupported" && type !== "setupDataSource") return;
      // The earlier timer has to go first, or it would cut a newer report short: one that comes 8
      // seconds after another would vanish after 2.
      clearTimeout(timer);
      // A report without parameters becomes an empty object, which still counts as a report and
      // leads to the general text.
      report.value = type === "setupDataSource" ? null : (parameters ?? {});
      timer = setTimeout(() => {
        report.value = null;
      }, shownMs);
    });
    // Without clearing the timer it would still fire after the notice has gone or has moved to
    // another controller.
    return () => {
      stop();
      clearTimeout(timer);
    };
  }, [controller]);

  if (!report.value) return null;
  const close = () => {
    report.value = null;
  };
  return (
    <div class="hardware-notice" role="alert">
      <WarningIcon size={22} aria-hidden="true" />
      <p>{hardwareNoticeText(report.value)}</p>
      {/* It goes by itself before a remote control could lead there */}
      <button
        type="button"
        data-focus-skip
        onClick={close}
        aria-label={pick("Cerrar", "Close")}
        title={pick("Cerrar", "Close")}
      >
        <CloseIcon size={20} aria-hidden="true" />
      </button>
    </div>
  );
}

/**
 * Chooses between a text about the resolution and one about the format. With codec "hevc",
 * 3840×2160, a maximum of 1920×1088 and `resolutionExceedsHardware` true, it names both sizes and
 * "HEVC"; if one maximum is missing, the format text comes instead.
 */
function hardwareNoticeText(report: Readonly<JsonObject>): string {
  // Missing values and those that aren't whole numbers become 0, which the check of the maximum
  // below takes as unknown.
  const [width, height, maxWidth, maxHeight] = ["width", "height", "hardwareMaxWidth", "hardwareMaxHeight"].map(
    (name) => (Number.isInteger(report[name]) ? (report[name] as number) : 0),
  ) as [number, number, number, number];
  const codec = (typeof report.codec === "string" ? report.codec : "video").toUpperCase();
  return report.resolutionExceedsHardware === true && maxWidth > 0 && maxHeight > 0
    ? pick(
        `Este video ${codec} de ${width}×${height} supera el máximo ${maxWidth}×${maxHeight} del decodificador del dispositivo. Se usará software y la reproducción podría ser lenta. Se recomienda una versión 1080p.`,
        `This ${width}×${height} ${codec} video exceeds the device decoder limit of ${maxWidth}×${maxHeight}. Software decoding will be used and playback may be slow. A 1080p version is recommended.`,
      )
    : pick(
        `El formato ${codec} de este video no es compatible con el decodificador hardware. La reproducción por software podría ser lenta.`,
        `This video's ${codec} format is not supported by the hardware decoder. Software playback may be slow.`,
      );
}
