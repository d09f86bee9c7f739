/*
 * Shows a small pill above the pages for each kind of download that runs, with a dialog of details
 * behind it. The two handlers write the latest notice into a signal per kind, and the views read
 * from there. One container in the body holds both pills: the first active notice creates it and
 * starts a timed check, which removes it again when nothing runs or the connection is gone. The
 * same check hides the pills while a player fills the screen.
 */
import { type Signal, signal } from "@preact/signals";
import { render } from "preact";
import type { Handlers } from "../shared/channels/index.ts";
import type { DownloadNotice, DownloadNoticeCalls } from "../shared/channels/player.ts";
import {
  DownloadIcon,
  type Icon,
  KeepClearRegion,
  PauseIcon,
  PillButton,
  ProgressLine,
  ProgressRing,
  pick,
  showDialog,
  TorrentIcon,
} from "../ui_kit/index.ts";
import "./download_notices.css";

type Kind = "web" | "torrent";

interface Shown extends DownloadNotice {
  /** 0 to 1; null: unknown. */
  readonly share: number | null;
}

const icons: Readonly<Record<Kind, Icon>> = { web: DownloadIcon, torrent: TorrentIcon };
const lookEveryMs = 700;

/** Small standing notices above the pages, one for each kind of download that runs. */
export function createDownloadNotices({
  pauseAll,
  isConnected,
}: {
  pauseAll(kind: Kind): Promise<unknown>;
  isConnected(): boolean;
}): Handlers<DownloadNoticeCalls> {
  // Null means that nothing of this kind runs.
  const notices = { web: signal<Shown | null>(null), torrent: signal<Shown | null>(null) };
  const isFilmInFront = signal(false);
  const kinds = ["web", "torrent"] as const;
  // The container, and also the sign that the timed check is running; it is null exactly when
  // neither exists.
  let place: HTMLElement | null = null;

  // Looks again after each interval instead of listening for changes, so pills may take up to 700
  // ms to make way for a film.
  const look = () => {
    isFilmInFront.value = fillsTheScreen();
    if (isConnected() && kinds.some((kind) => notices[kind].value)) setTimeout(look, lookEveryMs);
    else {
      // Unmounting before the element is removed lets the components clean up after themselves.
      render(null, place!);
      place!.remove();
      place = null;
    }
  };
  const show = (kind: Kind, notice: Shown) => {
    // A notice with no active downloads clears its pill at once, while the container waits for the
    // next check.
    notices[kind].value = notice.active > 0 ? notice : null;
    // An existing container already follows the signals. A second one would double the pills and
    // the checks.
    if (place || notice.active === 0) return;
    place = document.body.appendChild(document.createElement("div"));
    const views = () =>
      isFilmInFront.value
        ? null
        : kinds.map((kind) => <NoticeView key={kind} kind={kind} notice={notices[kind]} pauseAll={pauseAll} />);
    const Views = () => <div class="download-notices">{views()}</div>;
    render(<Views />, place);
    look();
  };
  return {
    // Torrents come without a share, so their pill shows the speed instead of a percentage.
    updateTorrentDownloadService: (notice) => show("torrent", { ...notice, share: null }),
    // Progress arrives in thousandths: 455 becomes a share of 0.455, which the pill rounds down to
    // "45 %".
    updateWebDownloadService: ({ progress, indeterminate, ...notice }) =>
      show("web", { ...notice, share: indeterminate ? null : progress / 1000 }),
  };
}

interface NoticeProps {
  readonly kind: Kind;
  readonly notice: Signal<Shown | null>;
  readonly pauseAll: (kind: Kind) => Promise<unknown>;
}

/**
 * Reads the signal itself, so a new notice redraws this pill without another `render` call.
 */
function NoticeView({ kind, notice, pauseAll }: NoticeProps) {
  const shown = notice.value;
  if (!shown) return null;
  const { active, share, speed } = shown;
  return (
    <KeepClearRegion>
      <PillButton class="download-notice" name={titleOf(kind)} onTap={() => showDetails({ kind, notice, pauseAll })}>
        <ProgressRing size={22} value={share} label={titleOf(kind)} />
        <span class="download-notice__figure">{share === null ? speed : `${Math.floor(share * 100)} %`}</span>
        {active > 1 && <span class="download-notice__count">{active}</span>}
      </PillButton>
    </KeepClearRegion>
  );
}

/**
 * The dialog is given the signal rather than its value, since downloads may advance or end while
 * it is open.
 */
function showDetails({ kind, notice, pauseAll }: NoticeProps): void {
  const isPausing = signal(false);
  const dialog = showDialog({
    icon: icons[kind],
    title: () => titleOf(kind),
    content: () => {
      const shown = notice.value;
      // The last download can end while the dialog is open; this sentence then stands in for the
      // figures, and the pause button goes too.
      if (!shown) return pick("Ya no hay descargas en curso.", "No downloads are running any more.");
      return (
        <div class="download-notice__details">
          {kind === "web" && <ProgressLine value={shown.share} label={titleOf(kind)} />}
          <p>{figuresOf(shown)}</p>
          <ul>
            {shown.lines.map((line, place) => (
              <li key={place}>{line}</li>
            ))}
          </ul>
        </div>
      );
    },
    actions: ({ close }) => [
      <PillButton key="close" look="plain" label={pick("Cerrar", "Close")} onTap={() => close()} />,
      notice.value && (
        <PillButton
          key="pause"
          look="filled"
          icon={PauseIcon}
          label={pick("Pausar todo", "Pause all")}
          busy={isPausing.value}
          onTap={() => void pause()}
        />
      ),
    ],
  });
  const pause = async () => {
    isPausing.value = true;
    try {
      await pauseAll(kind);
    } finally {
      // Closes the dialog even when pausing fails, so it can't stay stuck on a busy button.
      dialog.close();
    }
  };
}

function titleOf(kind: Kind): string {
  return kind === "web" ? pick("Descargas web", "Web downloads") : pick("Descargas de torrents", "Torrent downloads");
}

/**
 * Joins the figures with dots and leaves out the completed count while it is 0: "2 running · 1
 * completed · " and then the speed.
 */
function figuresOf({ active, completed, speed }: Shown): string {
  const running = pick(`${active} en curso`, `${active} running`);
  const done = pick(`${completed} completadas`, `${completed} completed`);
  return [running, ...(completed > 0 ? [done] : []), speed].join(" · ");
}

/** Nothing covers a film that is being watched, nor its player before there is a picture. */
function fillsTheScreen(): boolean {
  return [...document.querySelectorAll("video, [data-player-page]")].some((player) => {
    const { width, height } = player.getBoundingClientRect();
    // More than half of the window counts as filling it. In a window of 1000 by 800, a player of
    // 1000 by 562 does, one of 800 by 450 doesn't. A player inside an inert part is ignored.
    return width * height > (innerWidth * innerHeight) / 2 && !player.closest("[inert]");
  });
}
