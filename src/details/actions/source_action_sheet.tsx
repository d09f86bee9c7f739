/*
 * Asks in a bottom sheet what to do with a chosen source and answers with the action. Playing is
 * offered in every case; casting and downloading appear only when the question allows them. Each
 * button closes the sheet with its own value, which becomes the result of the promise. The header
 * is exported for other sheets that share this look.
 */
import {
  CastIcon,
  CloseIcon,
  DownloadIcon,
  type Icon,
  PillButton,
  PlayIcon,
  pick,
  showBottomSheet,
} from "../../ui_kit/index.ts";
import "./action_sheets.css";

export type PlaybackAction = "play" | "cast" | "download";

/**
 * The caller settles what is possible beforehand; the sheet doesn't look up the cast session or
 * the settings itself.
 */
interface ActionQuestion {
  readonly title: string;
  readonly isTorrent: boolean;
  /** Null when nothing can be cast. */
  readonly receiverName: string | null;
  readonly canDownload: boolean;
  /**
   * Room to leave at the bottom, which callers take from the height of the cast bars.
   */
  readonly bottomInset: number;
}

/** Null when it was closed. */
export function showSourceActionSheet(question: ActionQuestion): Promise<PlaybackAction | null> {
  const { title, isTorrent, receiverName, canDownload, bottomInset } = question;
  return showBottomSheet<PlaybackAction>({
    label: title,
    bottomInset,
    // The header closes without a value, which is how the caller gets null instead of an action.
    content: ({ close }) => (
      <div class="action-sheet">
        <ActionSheetHeader title={title} onClose={() => close()} />
        <p class="action-sheet__question">
          {isTorrent
            ? pick("¿Qué deseas hacer con este torrent?", "What would you like to do with this torrent?")
            : pick("¿Qué deseas hacer con este video?", "What would you like to do with this video?")}
        </p>
        <Action
          icon={PlayIcon}
          label={pick("Reproducir video", "Play video")}
          look="filled"
          onTap={() => close("play")}
        />
        {receiverName !== null && (
          <Action
            icon={CastIcon}
            label={`${pick("Enviar a", "Cast to")} ${receiverName.trim() || "Chromecast"}`}
            onTap={() => close("cast")}
          />
        )}
        {canDownload && (
          <Action
            icon={DownloadIcon}
            label={pick("Descargar video", "Download video")}
            onTap={() => close("download")}
          />
        )}
      </div>
    ),
  }).result;
}

/**
 * What differs between the buttons; everything but the look is handed on to the pill button
 * unchanged.
 */
interface ActionProps {
  readonly icon: Icon;
  readonly label: string;
  /**
   * Left out it is "tonal"; "filled" marks the main action.
   */
  readonly look?: "filled" | "tonal";
  readonly onTap: () => void;
}

/**
 * The filled button also takes the focus when the sheet opens. Only one action per sheet should be
 * filled, or several would claim it.
 */
function Action({ look = "tonal", ...action }: ActionProps) {
  return <PillButton class="action-sheet__action" look={look} autofocus={look === "filled"} {...action} />;
}

interface ActionSheetHeaderProps {
  readonly title: string;
  /**
   * A second line under the title; when missing or blank, no paragraph is drawn.
   */
  readonly detail?: string;
  readonly onClose: () => void;
}

/**
 * The close button shows only an icon, so its name is given separately as text.
 */
export function ActionSheetHeader({ title, detail, onClose }: ActionSheetHeaderProps) {
  return (
    <header class="action-sheet__header">
      <div class="action-sheet__titles">
        <h2 class="action-sheet__title">{title}</h2>
        {detail?.trim() && <p class="action-sheet__detail">{detail}</p>}
      </div>
      <PillButton look="plain" icon={CloseIcon} name={pick("Cerrar", "Close")} onTap={onClose} />
    </header>
  );
}
