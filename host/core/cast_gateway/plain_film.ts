import type { IncomingMessage, ServerResponse } from "node:http";
import type { RenewalOutcome } from "../../../src/shared/media_service/index.ts";
import type { MediaService } from "../../media/index.ts";
import { type ExposedFilm, noFormats } from "./exposed_film.ts";

/** A film that is one file, wherever it lies. */
export class PlainFilm implements ExposedFilm {
  readonly fileName: string;
  readonly mimeType: string | null;
  readonly formats = noFormats;
  readonly #media: MediaService;
  readonly #token: string;

  /** `token`: under which it is registered. */
  constructor(media: MediaService, token: string, mimeType: string | null) {
    this.#media = media;
    this.#token = token;
    this.mimeType = mimeType;
    this.fileName = `film${extensionOf(mimeType)}`;
  }

  async serve(path: string, request: IncomingMessage, response: ServerResponse): Promise<boolean> {
    if (path !== this.fileName) return false;
    // Renderers want to be told again how they asked
    const mode = request.headers["transfermode.dlna.org"];
    if (typeof mode === "string") response.setHeader("transferMode.dlna.org", mode);
    if (request.headers["getcontentfeatures.dlna.org"]) response.setHeader("contentFeatures.dlna.org", dlnaFeatures);
    await this.#media.serve(this.#token, request, response);
    return true;
  }

  renew(url: string, headers: Readonly<Record<string, string>>): Promise<RenewalOutcome> {
    return this.#media.renew(this.#token, { url, headers: { ...headers } });
  }
}

/** Can be asked for from any byte on, and is not converted. */
const dlnaFeatures = "DLNA.ORG_OP=01;DLNA.ORG_CI=0;DLNA.ORG_FLAGS=01700000000000000000000000000000";

const extensions: Readonly<Record<string, string>> = {
  "video/mp4": ".mp4",
  "video/x-m4v": ".m4v",
  "video/x-matroska": ".mkv",
  "video/webm": ".webm",
  "video/mp2t": ".ts",
  "audio/mpeg": ".mp3",
  "audio/aac": ".aac",
  "audio/mp4": ".m4a",
  "audio/flac": ".flac",
  "audio/wav": ".wav",
  "audio/ogg": ".ogg",
};

/** Some renderers go by it. */
function extensionOf(mimeType: string | null): string {
  return mimeType !== null && Object.hasOwn(extensions, mimeType) ? extensions[mimeType]! : "";
}
