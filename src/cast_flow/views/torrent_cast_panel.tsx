/*
 * Shows how far the casting of a torrent has come: a headline for the phase, the title, and four
 * figures about peers and speed. Everything is derived from the status passed in, and nothing is
 * kept between renders. Until the phase is "transmitting" a progress line and a ring are shown;
 * then the line goes and a still icon takes the ring's place.
 */
import {
  CloudDoneIcon,
  DownloadIcon,
  type Icon,
  PeopleIcon,
  ProgressLine,
  ProgressRing,
  pick,
  SpeedIcon,
  UploadIcon,
} from "../../ui_kit/index.ts";
import type { TorrentCastPhase, TorrentCastStatus } from "../session/cast_statuses.ts";
import { formatCastBytes } from "./format_cast_bytes.ts";

/**
 * Spanish comes before English because each pair is spread into pick as its two arguments. The
 * Record type makes a new phase without a headline a type error.
 */
const headlines: Readonly<Record<TorrentCastPhase, readonly [es: string, en: string]>> = {
  readingMetadata: ["Leyendo archivos del torrent", "Reading torrent files"],
  connectingPeers: ["Conectando con semillas", "Connecting to seeds"],
  preparingFragments: ["Preparando fragmentos", "Preparing fragments"],
  preparingTracks: ["Preparando audio y subtítulos", "Preparing audio and subtitles"],
  sendingToReceiver: ["Enviando torrent al receptor", "Sending torrent to receiver"],
  receiverBuffering: ["El receptor está cargando el torrent", "The receiver is loading the torrent"],
  transmitting: ["Transmitiendo torrent", "Casting torrent"],
  stopped: ["Torrent detenido", "Torrent stopped"],
};

export function TorrentCastPanel({ status }: { readonly status: TorrentCastStatus }) {
  const { phase, title, progress } = status;
  const isTransmitting = phase === "transmitting";
  // The line gets a number only strictly between 0 and 1: 0.4 is passed on, while 0 and 1 become
  // null, as neither says how much is left of the present step.
  return (
    <div class="cast-status">
      {!isTransmitting && <ProgressLine value={progress > 0 && progress < 1 ? progress : null} />}
      <span class="cast-status__mark" aria-hidden="true">
        {isTransmitting ? <CloudDoneIcon size={20} /> : <ProgressRing size={20} />}
      </span>
      <span class="cast-status__text">
        <span class="cast-status__headline" role="status">
          {pick(...headlines[phase])}
        </span>
        <span class="cast-status__detail">{title}</span>
      </span>
      <span class="torrent-stats">
        <TorrentStat icon={UploadIcon} name={pick("Semillas", "Seeds")} value={status.connectedSeeders} />
        <TorrentStat icon={DownloadIcon} name={pick("Descargando", "Leeches")} value={status.connectedLeechers} />
        <TorrentStat icon={PeopleIcon} name={pick("Pares", "Peers")} value={status.knownPeers} />
        <TorrentStat icon={SpeedIcon} name={pick("Velocidad", "Speed")} value={formatCastBytes(status.downloadSpeed)} />
      </span>
    </div>
  );
}

interface TorrentStatProps {
  readonly icon: Icon;
  readonly name: string;
  readonly value: string | number;
}

/**
 * The icon is renamed because JSX takes only a capitalised name for a component. The name serves
 * as both tooltip and accessible label, since no visible text explains the figure.
 */
function TorrentStat({ icon: IconView, name, value }: TorrentStatProps) {
  return (
    <span data-tooltip={name}>
      <IconView size={15} aria-label={name} />
      {value}
    </span>
  );
}
