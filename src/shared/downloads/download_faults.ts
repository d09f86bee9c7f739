/** Why something can't be downloaded, in the words of the user: Spanish, English. */
export const downloadFaults = {
  encrypted: [
    "La lista HLS usa cifrado y no puede guardarse como archivo normal.",
    "The HLS playlist is encrypted and can't be saved as an ordinary file.",
  ],
  live: [
    "Es una emisión en directo. Se podrá descargar cuando haya terminado.",
    "This is a live stream. It can be downloaded once it has ended.",
  ],
  no_segments: ["La lista HLS no contiene segmentos descargables.", "The HLS playlist has no segments to download."],
  too_long: [
    "El manifiesto HLS contiene demasiadas líneas para procesarlo de forma segura.",
    "The HLS manifest has too many lines to be read safely.",
  ],
  not_media: ["El servidor no entregó un video.", "The server didn't send a video."],
  refused: ["El servidor rechazó la descarga.", "The server refused the download."],
  missing: ["Al video le falta una parte en el servidor.", "A part of the video is missing on the server."],
  gone: ["El video ya no está en el servidor.", "The video is no longer on the server."],
  incomplete: [
    "El servidor corta la conexión una y otra vez. Inténtalo más tarde.",
    "The server keeps breaking the connection. Try again later.",
  ],
  unreachable: ["No se puede conectar con el servidor.", "The server can't be reached."],
  disk_full: ["No hay espacio suficiente para la descarga.", "There is not enough space for the download."],
  not_mergeable: [
    "Las pistas de este video no se pueden combinar sin recodificar.",
    "The tracks of this video can't be combined without re-encoding.",
  ],
  unreadable_subtitle: [
    "Estos subtítulos no se pueden guardar dentro del video. Elige otros o ninguno.",
    "These subtitles can't be saved inside the video. Choose others or none.",
  ],
  bad_plan: ["Los datos de la descarga no son válidos.", "The download's data are not valid."],
  running: ["Esta descarga ya está en marcha.", "This download is already running."],
  failed: ["La descarga nativa falló.", "The native download failed."],
} as const satisfies Readonly<Record<string, readonly [spanish: string, english: string]>>;

export type DownloadFaultCode = keyof typeof downloadFaults;

export class DownloadFault extends Error {
  readonly code: DownloadFaultCode;

  /** `detail` is for the log. */
  constructor(code: DownloadFaultCode, detail: string = code) {
    super(detail);
    this.name = "DownloadFault";
    this.code = code;
  }
}
