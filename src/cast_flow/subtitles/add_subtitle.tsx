/*
 * Gets a subtitle from the device or from a web address and turns it into a file that can be
 * chosen for the receiver. Both ways end in the same step, which reads the entries out of the
 * bytes, asks the user when there are several, and has the chosen text written out. A shared
 * wrapper turns whatever is thrown into a message, and keeps quiet once the signal is aborted.
 */
import { askForSubtitleAddress } from "../../player_kit/subtitles/import/address_dialog.tsx";
import {
  downloadSubtitleFile,
  pickSubtitleFromDevice,
  readSubtitleFileBytes,
  type SubtitleFileBytes,
} from "../../player_kit/subtitles/import/import_subtitles.ts";
import { errorText, log } from "../../shared/log.ts";
import { pick, SubtitlesIcon, showSnackBar } from "../../ui_kit/index.ts";
import { chooseFromList } from "./list_dialog.tsx";
import { type CastSubtitleFile, prepareCastSubtitleFile } from "./subtitle_files.ts";

// Each answers null when the user thinks better of it, or when it failed, which the user is then told. `signal`: nobody
// wants the subtitle any more.

export async function loadCastSubtitleFromDevice(signal: AbortSignal): Promise<CastSubtitleFile | null> {
  return orTell(signal, async () => {
    const picked = await pickSubtitleFromDevice();
    return picked && castSubtitleFromFileBytes(picked, signal);
  });
}

export async function loadCastSubtitleFromUrl(signal: AbortSignal): Promise<CastSubtitleFile | null> {
  const address = await askForSubtitleAddress({
    title: pick("Subtítulo desde URL", "Subtitle from URL"),
    hint: pick("https://servidor/cine.srt o .zip", "https://server/film.srt or .zip"),
    load: pick("Cargar", "Load"),
  });
  // The dialog isn't given the signal, so it is checked here, before a notice or a download
  // starts.
  if (address === null || signal.aborted) return null;
  const text = pick("Cargando subtítulo…", "Loading subtitle…");
  const notice = showSnackBar({ text, spinner: true, durationMs: 60_000 });
  return orTell(signal, async () => {
    // Closes the spinner on success and on failure alike, before the list of entries or an error
    // message takes its place.
    const downloaded = await downloadSubtitleFile(address).finally(() => notice.close());
    return castSubtitleFromFileBytes(downloaded, signal);
  });
}

async function castSubtitleFromFileBytes(
  { bytes, name }: SubtitleFileBytes,
  signal: AbortSignal,
): Promise<CastSubtitleFile | null> {
  const entries = await readSubtitleFileBytes(bytes, name);
  if (signal.aborted) return null;
  // A single entry is taken without asking; an archive with three subtitles shows three rows.
  const entry =
    entries.length === 1
      ? entries[0]!
      : await chooseFromList({
          title: pick("Subtítulos encontrados", "Subtitles found"),
          rows: entries.map((value) => ({ value, label: value.name, icon: SubtitlesIcon })),
        });
  // The signal may have been aborted while the list was open; then no file is written.
  return entry && !signal.aborted ? prepareCastSubtitleFile(entry.text, entry.name) : null;
}

async function orTell(
  signal: AbortSignal,
  action: () => Promise<CastSubtitleFile | null>,
): Promise<CastSubtitleFile | null> {
  try {
    // Without this await a rejected promise would slip past the catch below.
    return await action();
  } catch (error) {
    if (!signal.aborted) showCastSubtitleError(error);
    return null;
  }
}

/** A text is told as it is. */
export function showCastSubtitleError(error: unknown): void {
  log(`Chromecast subtitle error: ${errorText(error)}`);
  const general = pick("No se pudo cargar el subtítulo.", "The subtitle could not be loaded.");
  // An Error's own words go to the log alone; the user reads the general sentence.
  showSnackBar({ text: typeof error === "string" ? error : general });
}
