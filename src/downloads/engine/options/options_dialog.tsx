/*
 * Opens a dialog in which the user picks the video, sound and subtitle tracks of an analysed
 * source, and adds the download on confirmation. showDownloadOptions builds one DialogState whose
 * signals are shared by the content, the action row and two async functions, so a write to a
 * signal redraws the components that read it. learnMore runs once the dialog is up: it restores
 * the remembered choice first and then asks for the length of the film. submitDownloadOptions
 * remembers the choice and closes the dialog with the new record, while a failure leaves the
 * dialog open with its reason.
 */
import { type Signal, signal } from "@preact/signals";
import { find } from "../../../services/registry.ts";
import { formatFileSize } from "../../../shared/file_size_text.ts";
import { errorText, log } from "../../../shared/log.ts";
import {
  CancelButton,
  CheckOptionRow,
  DownloadIcon,
  DropDown,
  InfoIcon,
  type OverlayHandle,
  PillButton,
  pick,
  reasonText,
  showDialog,
} from "../../../ui_kit/index.ts";
import type { MediaAnalysis, MediaTrack } from "../analysis/media_analysis.ts";
import { MediaAlreadyDownloadedNotice } from "../records/already_downloaded_notice.ts";
import type { MediaDownloadRecord } from "../records/media_download_record.ts";
import { UnsupportedMediaSourceException } from "../unsupported_media_source.ts";
import { DownloadChoice } from "./download_choice.ts";
import { lengthOfFilm, sizeOfChoice } from "./film_length.ts";
import { WarningBanner } from "./warning_banner.tsx";
import { whatDiffers } from "./what_differs.ts";
import "./options_dialog.css";

interface DialogState {
  readonly analysis: MediaAnalysis;
  readonly choice: DownloadChoice;
  /**
   * Null until learnMore has the length, and it stays null when that is skipped or fails; the size
   * is then asked for without it.
   */
  readonly seconds: Signal<number | null>;
  /**
   * The reason of the last failed attempt to add, cleared when the next one starts. Unlike a
   * refusal, it leaves the tracks shown and the download button usable.
   */
  readonly error: Signal<string | null>;
  /** Why nothing of it can be downloaded. */
  readonly refusal: Signal<string | null>;
  /**
   * True from the tap on the download button until adding fails. Success does not reset it,
   * because the dialog closes then.
   */
  readonly submitting: Signal<boolean>;
}

/** Lets the user choose what to download, and adds it. Null: cancelled. */
export function showDownloadOptions(analysis: MediaAnalysis, skipSsl: boolean): Promise<MediaDownloadRecord | null> {
  const state: DialogState = {
    analysis,
    choice: new DownloadChoice(analysis),
    seconds: signal(null),
    error: signal(null),
    refusal: signal(analysis.protected ? protectionText(analysis) : null),
    submitting: signal(false),
  };
  const dialog = showDialog<MediaDownloadRecord>({
    title: () => pick("Preparar descarga", "Prepare download"),
    maxWidth: 620,
    dismissible: false,
    class: "download-options",
    content: () => <OptionsContent {...state} />,
    actions: (handle) => <Actions state={state} skipSsl={skipSsl} handle={handle} />,
  });
  // Not awaited, so the dialog can be used at once; what is learnt reaches it through the signals
  // of the state.
  void learnMore(state);
  return dialog.result;
}

interface ActionsProps {
  readonly state: DialogState;
  readonly skipSsl: boolean;
  readonly handle: OverlayHandle<MediaDownloadRecord>;
}

/** A group of their own: whoever comes down from the tracks with arrow keys wants to go on, not to cancel. */
function Actions({ state, skipSsl, handle }: ActionsProps) {
  // Reading value while rendering subscribes this component, so both buttons change as soon as
  // submitting does.
  const isSubmitting = state.submitting.value;
  return (
    <div class="download-options__actions" data-focus-group="last">
      <CancelButton disabled={isSubmitting} onTap={() => handle.close()} />
      <PillButton
        look="filled"
        icon={DownloadIcon}
        label={isSubmitting ? pick("Agregando...", "Adding...") : pick("Descargar video", "Download video")}
        disabled={state.refusal.value !== null}
        busy={isSubmitting}
        autofocus
        onTap={() => void submitDownloadOptions(state, skipSsl, handle)}
      />
    </div>
  );
}

async function learnMore({ analysis, choice, seconds, refusal }: DialogState): Promise<void> {
  // This has to come before the length is asked for, as it may select another video. A choice that
  // can't be read is logged, and the rest goes on.
  await choice.applyRemembered().catch((error) => log(`The last choice could not be read: ${errorText(error)}`));
  // peek reads without subscribing. The length is found once, for the video selected at this
  // moment, and is not asked for again when the user picks another.
  const video = choice.video.peek();
  // A protected source has its refusal from the start, so no length is looked up for it.
  if (refusal.peek() !== null || !video) return;
  try {
    seconds.value = await lengthOfFilm(analysis, video);
  } catch (error) {
    // An unsupported source is a reason to refuse: writing the refusal swaps the tracks for a
    // banner and disables the download button. Other errors are not shown as a refusal.
    if (!(error instanceof UnsupportedMediaSourceException)) throw error;
    refusal.value = error.message;
  }
}

async function submitDownloadOptions(
  { analysis, choice, error, submitting }: DialogState,
  skipSsl: boolean,
  handle: OverlayHandle<MediaDownloadRecord>,
): Promise<void> {
  // Set before the first await, so the buttons are already busy or disabled while the record is
  // being added.
  submitting.value = true;
  error.value = null;
  try {
    // Stands inside the try, so an error thrown while the selection is put together ends up in the
    // banner too.
    const selection = choice.selection();
    // Remembered before the download is added, so the choice is kept even when addDownload then
    // fails.
    await choice.remember(selection);
    handle.close(await find("mediaDownloads").addDownload(analysis, selection, skipSsl));
  } catch (fault) {
    submitting.value = false;
    error.value = reasonText(fault);
    // A duplicate gets a dialog of its own besides the banner. The options stay open behind it,
    // since handle.close was not reached with a record.
    if (fault instanceof MediaAlreadyDownloadedNotice) showAlreadyDownloaded(fault);
  }
}

function showAlreadyDownloaded({ message }: MediaAlreadyDownloadedNotice): void {
  showDialog({
    icon: InfoIcon,
    title: () => pick("Ya está en Descargas web", "Already in Web downloads"),
    content: () => message,
    actions: ({ close }) => (
      <PillButton look="filled" label={pick("Entendido", "Got it")} autofocus onTap={() => close()} />
    ),
  });
}

function OptionsContent({ analysis, choice, seconds, error, refusal }: DialogState) {
  const video = choice.video.value;
  // Without a video there is no size, and the line of facts then holds just the kind.
  const size = video && sizeOfChoice(analysis, { video, audio: choice.chosenAudio, seconds: seconds.value });
  // An estimated size gets the sign ≈ before it. Missing facts are falsy and are filtered out
  // below, so no separator is left hanging.
  const facts = [kindText(analysis), size && `${size.isExact ? "" : "≈ "}${formatFileSize(size.bytes)}`];
  return (
    <>
      <p class="download-options__title">{analysis.title}</p>
      <p class="download-options__facts">{facts.filter(Boolean).join(" · ")}</p>
      {refusal.value === null ? <Tracks analysis={analysis} choice={choice} /> : <WarningBanner text={refusal.value} />}
      {error.value !== null && <WarningBanner text={error.value} />}
    </>
  );
}

function Tracks({ analysis, choice }: Pick<DialogState, "analysis" | "choice">) {
  // These two lists are fixed by the analysis. The sounds are read from a signal of the choice
  // instead, so their rows can change while the dialog is open.
  const { videoTracks, subtitleTracks } = analysis;
  const quality = pick("Calidad de video", "Video quality");
  return (
    <>
      <h3>{quality}</h3>
      <DropDown
        label={quality}
        options={videoTracks.map(({ id, label }) => ({ value: id, label }))}
        value={choice.video.value?.id ?? ""}
        onChange={(id) => choice.chooseVideo(id)}
      />
      <h3>Audio</h3>
      <TrackRows
        tracks={choice.audioTracks.value}
        chosen={choice.audioIds.value}
        toggle={(id) => choice.toggleAudio(id)}
        none={pick("Incluido en el video", "Included in the video")}
      />
      <h3>{pick("Subtítulos", "Subtitles")}</h3>
      <TrackRows
        tracks={subtitleTracks}
        chosen={choice.subtitleIds.value}
        toggle={(id) => choice.toggleSubtitle(id)}
        none={pick("No se encontraron subtítulos", "No subtitles were found")}
      />
      <p class="download-options__note">
        {pick(
          "Se conservarán los códecs originales. HLS/DASH se combinará como MP4 sin recodificar; los subtítulos quedarán también en la carpeta del video.",
          "The original codecs will be preserved. HLS/DASH will be combined as MP4 without re-encoding; subtitles will also remain in the video's folder.",
        )}
      </p>
    </>
  );
}

interface TrackRowsProps {
  readonly tracks: readonly MediaTrack[];
  readonly chosen: ReadonlySet<string>;
  readonly toggle: (id: string) => void;
  /**
   * Shown in place of the rows when there are no tracks.
   */
  readonly none: string;
}

function TrackRows({ tracks, chosen, toggle, none }: TrackRowsProps) {
  if (tracks.length === 0) return <p class="download-options__none">{none}</p>;
  return (
    <div>
      {tracks.map((track) => {
        // The language is left out of the detail when it equals the label: a track called "es" in
        // the language "es" shows just what whatDiffers finds. That function gets the whole list
        // because it compares tracks of the same label.
        const { id, label, language } = track;
        return (
          <CheckOptionRow
            key={id}
            isChecked={chosen.has(id)}
            label={label}
            detail={[language !== label && language, whatDiffers(track, tracks)].filter(Boolean).join(" · ")}
            onTap={() => toggle(id)}
          />
        );
      })}
    </div>
  );
}

/**
 * The kinds "hls" and "dash" are shown in capitals, as HLS and DASH.
 */
function kindText({ kind }: MediaAnalysis): string {
  return kind === "progressive" ? pick("Archivo directo", "Direct file") : kind.toUpperCase();
}

/**
 * The reason given by the analysis comes first; the general sentence serves when there is none.
 */
function protectionText({ protectionReason }: MediaAnalysis): string {
  return (
    protectionReason ??
    pick("La fuente está protegida y no se puede descargar.", "This source is protected and cannot be downloaded.")
  );
}
