import { type DashManifest, readDash } from "../../../../shared/dash/read_dash.ts";
import { UnsupportedMediaSourceException } from "../../unsupported_media_source.ts";

/** Refuses, in the words of the user, what is no manifest. */
export function readDashManifest(text: string, address: string): DashManifest {
  try {
    return readDash(text, address);
  } catch {
    throw new UnsupportedMediaSourceException(
      "La respuesta no es un manifiesto DASH válido.",
      "The answer is not a valid DASH manifest.",
    );
  }
}
