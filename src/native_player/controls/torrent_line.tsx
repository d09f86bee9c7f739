/*
 * Writes one line of torrent figures, such as speed and peers, under the title while a torrent is
 * played.
 */
import { pick } from "../../ui_kit/index.ts";
import { usePlayer } from "./player_context.ts";

export function TorrentLine() {
  const player = usePlayer();
  const stats = player.announced.torrentStats.value;
  if (!stats || !player.launch.value?.torrent) return null;
  // A file size of 0 gives way to the total; if both are 0, the size is left out.
  const size = stats.fileBytes || stats.totalBytes;
  const facts = [
    `${bytesText(stats.speedBytes)}/s`,
    pick(`${stats.seeders} semillas`, `${stats.seeders} seeders`),
    pick(`${stats.leechers} clientes`, `${stats.leechers} leechers`),
    pick(`${stats.known} conocidos`, `${stats.known} known`),
    ...(size > 0 ? [bytesText(size)] : []),
  ];
  return <p class="torrent-line">{facts.join(" · ")}</p>;
}

function bytesText(bytes: number): string {
  const units = ["B", "KB", "MB", "GB", "TB"];
  // Below 1 the logarithm would be negative, or -Infinity for 0. For 1,500,000 it is about 6.18,
  // which gives power 2 and "1.5 MB".
  const power = bytes < 1 ? 0 : Math.min(units.length - 1, Math.floor(Math.log10(bytes) / 3));
  const value = bytes / 1000 ** power;
  return `${value.toFixed(power > 0 && value < 100 ? 1 : 0)} ${units[power]}`;
}
