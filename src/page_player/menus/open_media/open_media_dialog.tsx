/*
 * Builds the dialog that asks for an address, a path or a picked file, and resolves with it and
 * the action chosen. A single signal, `entry`, holds what is to be opened: typing replaces it as a
 * whole, and so does a pick from the device, which brings a name, bytes and subtitles along.
 * `submit` closes the dialog with that entry, whichever button or key asked for it.
 */
import { signal } from "@preact/signals";
import { channelNames, platform } from "../../../platform/index.ts";
import { dialogColors } from "../../../player_kit/controls/dark_colors.tsx";
import { subtitleSourcesFromPickedFiles } from "../../../player_kit/subtitles/picked_subtitles.ts";
import {
  CancelButton,
  CastIcon,
  DownloadIcon,
  FolderOpenIcon,
  LinkIcon,
  type OverlayHandle,
  PillButton,
  PlayIcon,
  pick,
  reasonText,
  showDialog,
  showSnackBar,
  TextField,
  VideoFileIcon,
} from "../../../ui_kit/index.ts";
import type { OpenMediaEntry, OpenMediaQuestion } from "./open_media.ts";
import "./open_media_dialog.css";

/**
 * What is to be opened, before it is known what to do with it; `submit` adds the action.
 */
type PickedMedia = Omit<OpenMediaEntry, "action">;

/** Asks for something to play that is in no catalogue. */
export function showOpenMediaDialog(question: OpenMediaQuestion): Promise<OpenMediaEntry | null> {
  const { translations } = question;
  // Made outside the content function, so that what was entered outlasts each new render.
  const entry = signal<PickedMedia>(typed(""));
  const submit = (dialog: OverlayHandle<OpenMediaEntry>, action: OpenMediaEntry["action"]) => {
    const input = entry.peek().input.trim();
    // Blank input does nothing and leaves the dialog open. The trimmed input comes after the
    // spread, so it replaces the untrimmed one.
    if (input !== "") dialog.close({ ...entry.peek(), input, action });
  };
  const browse = async (dialog: OverlayHandle<OpenMediaEntry>) => {
    try {
      const picked = await pickMediaFromDevice();
      // The picker may answer after the dialog has closed; its result is then dropped, as is an
      // error below. Picking nothing leaves what was typed in place.
      if (picked && dialog.isOpen) entry.value = picked;
    } catch (error) {
      if (dialog.isOpen) showSnackBar({ text: `${translations.playbackErrorText}: ${reasonText(error)}` });
    }
  };
  return showDialog<OpenMediaEntry>({
    title: translations.openMediaText,
    maxWidth: 720,
    colors: question.isOverFilm ? dialogColors() : undefined,
    // For a picked file the field shows its name, while `entry` keeps the uri as input. Editing
    // that text gives up the pick: "film.mkv" cut to "film.mk" is from then on a typed place with
    // just that text.
    content: (dialog) => (
      <div class="open-media">
        <div class="open-media__place">
          <TextField
            kind="url"
            label={translations.openMediaHintText}
            leading={
              entry.value.name ? (
                <VideoFileIcon size={20} aria-hidden="true" />
              ) : (
                <LinkIcon size={20} aria-hidden="true" />
              )
            }
            value={entry.value.name ?? entry.value.input}
            autofocus
            onInput={(input) => {
              // What was picked is forgotten with its place
              entry.value = typed(input);
            }}
            onSubmit={() => submit(dialog, "play")}
          />
          <PillButton icon={FolderOpenIcon} label={translations.browseText} onTap={() => void browse(dialog)} />
        </div>
        <small>HLS · DASH · MP4 · MP3 · TORRENT · MAGNET</small>
        <OtherWays question={question} take={(action) => submit(dialog, action)} />
      </div>
    ),
    actions: (dialog) => (
      <>
        <CancelButton onTap={() => dialog.close()} />
        <PillButton look="filled" icon={PlayIcon} label={translations.playText} onTap={() => submit(dialog, "play")} />
      </>
    ),
  }).result;
}

interface OtherWaysProps {
  readonly question: OpenMediaQuestion;
  readonly take: (action: "cast" | "download") => void;
}

function OtherWays({ question: { castReceiverName, offersDownload }, take }: OtherWaysProps) {
  // A missing or blank receiver name hides the cast button.
  const receiver = castReceiverName?.trim();
  return (
    <>
      {receiver && (
        <PillButton
          look="filled"
          icon={CastIcon}
          label={`${pick("Enviar a", "Cast to")} ${receiver}`}
          onTap={() => take("cast")}
        />
      )}
      {offersDownload && (
        <PillButton
          look="outlined"
          icon={DownloadIcon}
          label={pick("Descargar", "Download")}
          onTap={() => take("download")}
        />
      )}
    </>
  );
}

/**
 * Clears name, bytes and subtitles, so a typed address can't carry along what belonged to a file
 * picked earlier.
 */
function typed(input: string): PickedMedia {
  return { input, name: null, torrentBytes: null, subtitles: [] };
}

/** Null when nothing was picked. */
async function pickMediaFromDevice(): Promise<PickedMedia | null> {
  const picked = await platform().channel(channelNames.player).invoke("pickMediaFile", { preferRecent: true });
  // A picker that answers nothing and one that answers a blank uri count alike as no pick.
  if (!picked?.uri.trim()) return null;
  // The name goes to the subtitles as well as to the entry, and missing bytes become null, as the
  // entry's type asks.
  const { uri, name, bytes, subtitles } = picked;
  return {
    input: uri,
    name,
    torrentBytes: bytes ?? null,
    subtitles: subtitleSourcesFromPickedFiles(subtitles, name),
  };
}
