/*
 * Shows the sheet in which the user picks audio and subtitles before casting, and resolves to the
 * selection, or to null when the caller's signal has aborted. Entries and marks live in signals
 * inside the sheet: taps change the marks, while loaded or translated subtitles are appended to
 * the entries and marked. Casting turns both into a selection and closes the sheet with it. Two
 * abort signals are at work: the caller's closes the sheet, and the sheet's own ends the work that
 * was started from it.
 */
import { useSignal } from "@preact/signals";
import type { CastProtocol } from "../../cast/models/cast_device.ts";
import type { CastGatewayTrack } from "../../cast/models/cast_services.ts";
import {
  AudioTrackIcon,
  CancelButton,
  CastIcon,
  CloseIcon,
  DropDown,
  FolderOpenIcon,
  LinkIcon,
  type OverlayHandle,
  overlays,
  PillButton,
  pick,
  showBottomSheet,
} from "../../ui_kit/index.ts";
import { loadCastSubtitleFromDevice, loadCastSubtitleFromUrl } from "../subtitles/add_subtitle.tsx";
import type { CastSubtitleFile } from "../subtitles/subtitle_files.ts";
import { translateCastSubtitle } from "../subtitles/translate_subtitle.ts";
import { RememberRow } from "./remember_row.tsx";
import { indexOfTranslation } from "./subtitle_entries.ts";
import { SubtitleList } from "./subtitle_list.tsx";
import { type CastTrackSelection, firstTrackMarks, trackSelection } from "./track_choice.ts";
import type { CastTrackPreference } from "./track_preference.ts";
import "./track_sheet.css";

interface TrackSheetOptions {
  readonly audioTracks: readonly CastGatewayTrack[];
  readonly entries: readonly CastSubtitleFile[];
  readonly areSubtitlesDoubtful?: boolean;
  readonly preference: CastTrackPreference | null;
  /** Names the title, so that its translations are kept; null when it has none. */
  readonly mediaKey: string | null;
  readonly protocol: CastProtocol;
  /** Nobody waits for the answer any more. */
  readonly signal: AbortSignal;
}

/** Null: the user doesn't want to cast after all. */
export async function showCastTrackSheet(options: TrackSheetOptions): Promise<CastTrackSelection | null> {
  const { signal } = options;
  // Aborted as soon as the sheet has closed for whatever reason, so that a pending file, URL or
  // translation doesn't add to a sheet that is gone.
  const closed = new AbortController();
  const sheet = showBottomSheet<CastTrackSelection>({
    label: titleFor(options.protocol),
    class: "track-sheet",
    scrollsInside: true,
    barrierColor: "rgb(0 0 0 / 0.62)",
    content: (handle) => <TrackSheet options={options} sheet={handle} signal={closed.signal} />,
  });
  // With whatever lies above it
  const end = () => {
    // `closeTop` takes the uppermost overlay, which may be a dialog opened from the sheet, so it
    // is repeated until the sheet itself is closed.
    while (sheet.isOpen) overlays.closeTop();
  };
  signal.addEventListener("abort", end);
  const selection = await sheet.result;
  signal.removeEventListener("abort", end);
  closed.abort();
  // The caller's abort outweighs an answer that was given in the same moment.
  return signal.aborted ? null : selection;
}

interface TrackSheetProps {
  readonly options: TrackSheetOptions;
  readonly sheet: OverlayHandle<CastTrackSelection>;
  /**
   * Lasts as long as the sheet; this isn't the signal in `options`.
   */
  readonly signal: AbortSignal;
}

function TrackSheet({ options, sheet, signal }: TrackSheetProps) {
  const { areSubtitlesDoubtful, audioTracks, mediaKey, preference } = options;
  const entries = useSignal(options.entries);
  // `useSignal` keeps its initial value across renders, so `first` remains what was marked on
  // opening, even though the argument is computed again. `peek` reads it without subscribing.
  const first = useSignal(firstTrackMarks(audioTracks, options.entries, preference, areSubtitlesDoubtful)).peek();
  const marks = useSignal(first);
  // Merges into the current marks, so a late subtitle doesn't undo an audio choice made while it
  // was loading.
  const mark = (changes: Partial<typeof first>) => {
    marks.value = { ...marks.peek(), ...changes };
  };
  const add = async (loading: Promise<CastSubtitleFile | null>) => {
    const added = await loading;
    // Null means that there is nothing to add; an aborted signal means that the sheet closed
    // during the wait.
    if (!added || signal.aborted) return;
    // Appended at the end, because the marks refer to entries by index and inserting elsewhere
    // would shift them. The new list must be set before its length is used: with three entries
    // before, the added one gets index 3.
    entries.value = [...entries.peek(), added];
    mark({ subtitleIndex: entries.peek().length - 1 });
  };
  const translate = async (file: CastSubtitleFile) => {
    const added = await translateCastSubtitle(file, mediaKey, signal);
    // A translation that is already listed is marked instead of being added twice. Without a
    // result the index is -1, and `add` then drops the null.
    const known = added ? await indexOfTranslation(entries.peek(), added) : -1;
    if (known >= 0) mark({ subtitleIndex: known });
    else await add(Promise.resolve(added));
  };
  // Signals are read at the moment of the tap. `preferenceMatched` comes from the opening state,
  // so switching "remember" off asks to forget only a preference that had fitted.
  const cast = () => sheet.close(trackSelection(audioTracks, entries.peek(), marks.peek(), first.preferenceMatched));

  return (
    <>
      <header class="track-sheet__header">
        <h2>{titleFor(options.protocol)}</h2>
        <PillButton look="plain" icon={CloseIcon} name={pick("Cerrar", "Close")} onTap={() => sheet.close()} />
      </header>
      <div class="track-sheet__audio">
        <AudioTrackIcon size={22} aria-hidden="true" />
        <span>Audio</span>
        <DropDown
          label="Audio"
          options={[
            { value: null, label: pick("Automático (según el video)", "Automatic (from video)") },
            ...audioTracks.map(({ id, label, language }) => ({
              value: id,
              label: language === "und" ? label : `${label} · ${language.toUpperCase()}`,
            })),
          ]}
          value={marks.value.audioTrackId}
          onChange={(audioTrackId) => mark({ audioTrackId })}
        />
      </div>
      <div class="track-sheet__subtitles">
        <h3>{pick("Subtítulos", "Subtitles")}</h3>
        <PillButton
          small
          icon={FolderOpenIcon}
          label={pick("Archivo", "File")}
          onTap={() => void add(loadCastSubtitleFromDevice(signal))}
        />
        <PillButton small icon={LinkIcon} label="URL" onTap={() => void add(loadCastSubtitleFromUrl(signal))} />
      </div>
      <SubtitleList
        entries={entries.value}
        chosen={marks.value.subtitleIndex}
        choose={(subtitleIndex) => mark({ subtitleIndex })}
        translate={(file) => void translate(file)}
      />
      <RememberRow isOn={marks.value.remember} toggle={() => mark({ remember: !marks.peek().remember })} />
      <footer class="track-sheet__actions" data-focus-group="nearest">
        <CancelButton onTap={() => sheet.close()} />
        <PillButton look="filled" icon={CastIcon} label={pick("Enviar", "Cast")} autofocus onTap={cast} />
      </footer>
    </>
  );
}

function titleFor(protocol: CastProtocol): string {
  return protocol === "googleCast"
    ? pick("Pistas para Chromecast", "Chromecast tracks")
    : pick("Pistas para la televisión", "Tracks for the television");
}
