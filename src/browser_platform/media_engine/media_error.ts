/*
 * Turns fault codes and failed calls into two kinds of error: `MediaError`, with a text for the
 * viewer and a stable name and number, and `Superseded`, which is no fault of the medium.
 * `errorOfCall` sorts out what was thrown and leaves the codes to `errorOfFault`, and the table of
 * failures supplies the rest.
 */
import { PlatformError } from "../../shared/host_protocol/index.ts";
import type { MediaFaultCode } from "../../shared/media_service/index.ts";
import { pick } from "../../ui_kit/index.ts";

/**
 * The codes with a status in them share one entry, "http", and the status is kept in the error.
 * "released" has no entry because it becomes `Superseded`.
 */
type Failure = Exclude<MediaFaultCode, `http_${number}` | "released"> | "http" | "drm";

/**
 * The type demands an entry for each failure, so a new fault code doesn't compile until it has
 * one. The keys count at run time too: `errorOfFault` looks codes up here.
 */
const failures: Record<Failure, { name: string; number: number; spanish: string; english: string }> = {
  unreachable: {
    name: "ERROR_CODE_IO_UNREACHABLE",
    number: 2001,
    spanish: "No se pudo conectar con la fuente",
    english: "The source could not be reached",
  },
  timeout: {
    name: "ERROR_CODE_IO_TIMEOUT",
    number: 2002,
    spanish: "La fuente no responde",
    english: "The source doesn't respond",
  },
  certificate: {
    name: "ERROR_CODE_IO_CERTIFICATE",
    number: 2003,
    spanish: "El certificado de la fuente no es válido",
    english: "The source's certificate isn't valid",
  },
  too_many_redirects: {
    name: "ERROR_CODE_IO_REDIRECTS",
    number: 2004,
    spanish: "La fuente redirige sin fin",
    english: "The source redirects endlessly",
  },
  http: {
    name: "ERROR_CODE_IO_HTTP_STATUS",
    number: 2005,
    spanish: "La fuente rechazó la petición",
    english: "The source refused the request",
  },
  changed: {
    name: "ERROR_CODE_IO_CHANGED",
    number: 2006,
    spanish: "El archivo cambió durante la reproducción",
    english: "The file changed during playback",
  },
  gone: {
    name: "ERROR_CODE_IO_FILE_NOT_FOUND",
    number: 2007,
    spanish: "El archivo ya no está donde estaba. Se movió o se eliminó",
    english: "The file is no longer where it was. It was moved or deleted",
  },
  forbidden: {
    name: "ERROR_CODE_IO_NO_PERMISSION",
    number: 2008,
    spanish: "La aplicación no tiene acceso a este archivo",
    english: "The application has no access to this file",
  },
  not_media: {
    name: "ERROR_CODE_PARSING_NOT_MEDIA",
    number: 3001,
    spanish: "La fuente no entregó un video",
    english: "The source didn't deliver a video",
  },
  damaged: {
    name: "ERROR_CODE_DECODING_DAMAGED",
    number: 4001,
    spanish: "El archivo está dañado",
    english: "The file is damaged",
  },
  unsupported: {
    name: "ERROR_CODE_DECODING_UNSUPPORTED",
    number: 4002,
    spanish: "Este formato no se puede reproducir",
    english: "This format can't be played",
  },
  converter: {
    name: "ERROR_CODE_DECODING_CONVERTER",
    number: 4003,
    spanish: "No se pudo convertir el video",
    english: "The video could not be converted",
  },
  drm: {
    name: "ERROR_CODE_DRM_UNAVAILABLE",
    number: 6001,
    spanish: "Este video está protegido y no se puede reproducir aquí",
    english: "This video is protected and can't be played here",
  },
};

/** Why a medium doesn't play. `message` is for the viewer, in the language of the application. */
export class MediaError extends Error {
  readonly failure: Failure;
  /** The origin's answer, where that was the reason. */
  readonly httpStatus: number | null;

  /**
   * The language is picked now and stays with the error. In English, "http" with 404 reads "The
   * source refused the request (HTTP 404)".
   */
  constructor(failure: Failure, httpStatus: number | null = null) {
    const { spanish, english } = failures[failure];
    const status = httpStatus === null ? "" : ` (HTTP ${httpStatus})`;
    super(pick(spanish, english) + status);
    this.failure = failure;
    this.httpStatus = httpStatus;
  }

  /** Begins "ERROR_CODE_". */
  get codeName(): string {
    return failures[this.failure].name;
  }

  get codeNumber(): number {
    return failures[this.failure].number;
  }
}

/** A newer call took the place of this one, or the engine is gone. */
export class Superseded extends Error {
  /**
   * The name that an aborted `fetch` gives its error as well. This is not a `MediaError`, so a
   * check for that class passes it by.
   */
  override readonly name = "AbortError";
}

/** Whether it may be over in a moment without anybody doing anything. */
export function mayPass({ failure, httpStatus }: MediaError): boolean {
  // Without a status the last comparison sees 0 and fails. So 429 and 503 may pass, while 404 or
  // "damaged" won't.
  return failure === "unreachable" || failure === "timeout" || httpStatus === 429 || (httpStatus ?? 0) >= 500;
}

export function errorOfFault(code: string): MediaError | Superseded {
  if (code === "released") return new Superseded();
  // "http_503" gives the status 503; a code without digits after the underscore falls through to
  // the table.
  const status = /^http_(\d+)$/.exec(code);
  if (status) return new MediaError("http", Number(status[1]));
  // A code that the table doesn't know becomes "unreachable", which `mayPass` counts among the
  // passing ones.
  return new MediaError(code in failures ? (code as Failure) : "unreachable");
}

/** What a call to the media service failed with, as the players report it. */
export function errorOfCall(error: unknown): MediaError | Superseded {
  // Errors that are converted already come back unchanged, so a second conversion does no harm.
  if (error instanceof MediaError || error instanceof Superseded) return error;
  if (!(error instanceof PlatformError)) return new MediaError("unreachable");
  // "not_found" is the service's word for what the table calls "gone"; other codes are looked up
  // as they are.
  return errorOfFault(error.code === "not_found" ? "gone" : error.code);
}
