/*
 * Turns download notices into system notifications, one standing notification for torrents and one
 * for web downloads. Each update builds a title and goes through `show`, which replaces the
 * notification or hides it. The other way round, `passNoticeActions` receives what the service
 * worker reports and either calls the player channel or marks the notice as put away.
 */
import type { channelNames } from "../../shared/channel_names.ts";
import type { ApplicationContract, Caller, Handlers } from "../../shared/channels/index.ts";
import type { DownloadNotice, DownloadNoticeCalls } from "../../shared/channels/player.ts";
import { errorText, log } from "../../shared/log.ts";
import { pick } from "../../ui_kit/index.ts";
import { areNotificationsAllowed } from "../notifications.ts";
import type { NoticeAction } from "./notice_worker.ts";
import { areNoticesPossible, StandingNotice } from "./standing_notice.ts";

/** They stand among the system's notifications while something is being downloaded. */
const torrents = new StandingNotice("torrent-downloads");
const films = new StandingNotice("web-downloads");

export const downloadNotices: Handlers<DownloadNoticeCalls> = {
  async updateTorrentDownloadService(notice) {
    const { active, speed } = notice;
    const title =
      active === 1
        ? pick("Descargando 1 torrent", "Downloading 1 torrent")
        : pick(`Descargando ${active} torrents`, `Downloading ${active} torrents`);
    await show(torrents, `${title} · ${speed}`, notice);
    return null;
  },
  async updateWebDownloadService(notice) {
    const { active, speed, progress, indeterminate } = notice;
    const title =
      active === 1
        ? pick("Descargando 1 vídeo", "Downloading 1 video")
        : pick(`Descargando ${active} vídeos`, `Downloading ${active} videos`);
    // Progress is in thousandths, so 455 gives 45%. The percentage is left out while the total is
    // unknown.
    const share = indeterminate ? "" : ` · ${Math.floor(progress / 10)}%`;
    await show(films, `${title}${share} · ${speed}`, notice);
    return null;
  },
};

async function show(standing: StandingNotice, title: string, { active, lines }: DownloadNotice): Promise<void> {
  if (!areNoticesPossible()) return;
  // Hiding also forgets that the user put the notice away, so the next round of downloads can show
  // one again.
  if (active === 0 || !areNotificationsAllowed()) return standing.hide();
  // The `action` string comes back unchanged from the worker and is passed on to the player
  // channel.
  const actions = [{ action: "pauseAll", title: pick("Pausar todo", "Pause all") }];
  return standing.show(title, { body: lines.join("\n"), actions });
}

/** Tells the application which buttons are pressed. */
export function passNoticeActions(call: Caller<ApplicationContract<typeof channelNames.player>>): void {
  const workers = navigator.serviceWorker;
  if (!areNoticesPossible()) return;
  workers.addEventListener("message", ({ data }: MessageEvent<NoticeAction>) => {
    // Any name other than that of the torrents counts as web downloads.
    const isOfTorrents = data.notice === torrents.name;
    // Null means the notification was dismissed: later progress updates must not bring it back
    // until `hide` has run.
    if (data.action === null) return (isOfTorrents ? torrents : films).putAway();
    const method = isOfTorrents ? "torrentDownloadAction" : "webDownloadAction";
    call(method, data.action).catch((error) => log(`Unable to pass on a notice's action: ${errorText(error)}`));
  });
  // With `addEventListener`, messages that arrive while the document is still loading are queued;
  // this delivers them without waiting for the load.
  workers.startMessages();
}
