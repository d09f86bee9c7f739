/*
 * Draws one web download as a card with its state, texts, progress, menu and the buttons that fit
 * its state. Pausing and resuming go to the downloads by the id of the record, while playing and
 * casting first look up a data source for it. Playing runs inside openFilm, so it can be given up
 * during that search.
 */
import { findOrNull } from "../../../services/registry.ts";
import {
  CancelledIcon,
  CheckCircleIcon,
  DownloadIcon,
  ErrorIcon,
  FilmMakingIcon,
  type Icon,
  MenuButton,
  MoreIcon,
  PauseCircleIcon,
  PauseIcon,
  PillButton,
  PlayCircleIcon,
  PlayIcon,
  ProgressLine,
  pick,
  QueuedIcon,
  RefreshIcon,
  SearchIcon,
  WaitingIcon,
} from "../../../ui_kit/index.ts";
import { keptTextNow } from "../../engine/kept_texts.ts";
import { webDownloadDataSource } from "../../engine/library/open_library_item.ts";
import {
  isActiveDownload,
  type MediaDownloadRecord,
  type MediaDownloadTaskState,
} from "../../engine/records/media_download_record.ts";
import type { MediaDownloads } from "../../engine/records/media_downloads.ts";
import { CastMediumButton } from "../cast_medium_button.tsx";
import { openFilm } from "../opening_film.ts";
import { playLocalMedia } from "../play_local_media.ts";
import { webDownloadMenu } from "./web_download_menu.tsx";
import { downloadProgress, statusLine, tracksLine } from "./web_download_texts.ts";
import "../../../ui_kit/cards/download_card.css";
import "./web_download_tile.css";

/**
 * The type demands an icon for each state, so a new state doesn't compile until it has one here.
 */
const stateIcons: Readonly<Record<MediaDownloadTaskState, Icon>> = {
  queued: QueuedIcon,
  analyzing: SearchIcon,
  downloading: DownloadIcon,
  muxing: FilmMakingIcon,
  paused: PauseCircleIcon,
  completed: CheckCircleIcon,
  failed: ErrorIcon,
  cancelled: CancelledIcon,
};

interface WebDownloadProps {
  readonly record: MediaDownloadRecord;
  readonly downloads: MediaDownloads;
}

/** One download from the web, with what can be done with it. */
export function WebDownloadTile({ record, downloads }: WebDownloadProps) {
  // Waiting goes before the state when the icon is chosen, while data-state on the card keeps the
  // real state. An error takes the line of the tracks, but one of nothing but spaces counts as
  // none.
  const { state, analysis, error, waitsFor } = record;
  const StateIcon = waitsFor ? WaitingIcon : stateIcons[state];
  return (
    <article class="web-download download-card download-state" data-state={state} data-key={record.id}>
      <header class="web-download__head">
        <span class="download-card__state">
          <StateIcon size={24} aria-hidden="true" />
        </span>
        <div class="web-download__texts">
          <h3 class="download-card__title">{analysis.title}</h3>
          {error?.trim() ? (
            <p class="web-download__tracks download-card__error" title={keptTextNow(error)}>
              {keptTextNow(error)}
            </p>
          ) : (
            <p class="web-download__tracks">{tracksLine(record)}</p>
          )}
        </div>
        <MenuButton
          icon={MoreIcon}
          name={`${pick("Opciones de", "Options of")} ${analysis.title}`}
          entries={() => webDownloadMenu(record, downloads)}
        />
      </header>
      <ProgressLine value={downloadProgress(record)} label={analysis.title} />
      <div class="download-card__foot">
        <p class="download-card__status">{statusLine(record)}</p>
        <DownloadButtons record={record} downloads={downloads} />
      </div>
    </article>
  );
}

/**
 * Active downloads are dealt with first, so the checks after that are for those that stand still.
 * A state that matches none of them gets no button, and only the menu is left.
 */
function DownloadButtons({ record, downloads }: WebDownloadProps) {
  const { id, state } = record;
  if (isActiveDownload(record)) {
    const pause = () => void downloads.pauseDownload(id);
    return <PillButton look="plain" icon={PauseIcon} name={pick("Pausar", "Pause")} onTap={pause} />;
  }
  // Serves paused and failed downloads alike: a retry is a resume of the same id, only with
  // another icon and name.
  const resume = () => void downloads.resumeDownload(id);
  if (state === "paused") {
    const name = pick("Reanudar descarga", "Resume download");
    return <PillButton look="plain" icon={PlayIcon} name={name} onTap={resume} />;
  }
  if (state === "failed") {
    const name = pick("Reintentar descarga", "Retry download");
    return <PillButton look="plain" icon={RefreshIcon} name={name} onTap={resume} />;
  }
  return state === "completed" ? <FinishedButtons record={record} /> : null;
}

function FinishedButtons({ record }: { readonly record: MediaDownloadRecord }) {
  return (
    <>
      <CastMediumButton onTap={() => void castWebDownload(record)} />
      <PillButton
        small
        class="download-card__play"
        icon={PlayCircleIcon}
        label={pick("Reproducir", "Play")}
        name={pick("Reproducir", "Play")}
        onTap={() => void playWebDownload(record)}
      />
    </>
  );
}

/**
 * The source is looked up inside the callback, so that Back or another page can already give the
 * film up during the search. mayShow is handed on without being asked here: asking it ends the
 * opening, and a second answer would be false.
 */
function playWebDownload(record: MediaDownloadRecord): Promise<void> {
  return openFilm(async (mayShow) => {
    const source = await webDownloadDataSource(record);
    // Without a source nothing shows, and openFilm is free for the next film as soon as this
    // callback ends.
    if (source) await playLocalMedia(source, record.analysis.title, mayShow);
  });
}

/**
 * Doesn't go through openFilm, so leaving the page during the search doesn't give it up. Nothing
 * happens when there is no source or no cast controller is registered.
 */
async function castWebDownload(record: MediaDownloadRecord): Promise<void> {
  const source = await webDownloadDataSource(record);
  if (source) await findOrNull("castSessionController")?.castOpenContent(source, record.analysis.title);
}
