import { platform } from "../../platform/index.ts";
import { pathOfFileAddress } from "../../shared/file_address.ts";
import { ExplainedError, pick } from "../../ui_kit/index.ts";

const namedHost = /^(www\.[^\s/]+|([\p{L}\d-]+\.)+\p{L}{2,}[/?])/iu;
const numberedHost = /^(localhost|\d+(\.\d+){3}|[^\s/:]+(?=:\d+\/))(:\d+)?\//i;

/** An address as people write it, "www.example.com/film.mp4", gets its beginning; everything else stays as it is. */
export function completeAddress(text: string): string {
  const place = text.trim();
  if (namedHost.test(place)) return `https://${place}`;
  return numberedHost.test(place) ? `http://${place}` : place;
}

/** Fails, in words for the user, unless a file lies there that the application may open. `browse`: what lets it. */
export async function checkTypedFile(place: string, browse: string): Promise<void> {
  const path = pathOfFileAddress(place);
  if (!/^(\/|\\\\|[a-z]:[\\/]|content:)/i.test(path)) {
    throw new ExplainedError(
      pick(
        `Esto no es ni un enlace ni un archivo. Elige un archivo con «${browse}».`,
        `This is neither a link nor a file. Choose a file with “${browse}”.`,
      ),
    );
  }
  const status = await platform()
    .files.status(path)
    .catch(() => "refused" as const);
  if (status === "refused") {
    throw new ExplainedError(
      pick(
        `Este archivo solo se puede abrir si lo eliges con «${browse}».`,
        `This file can only be opened by choosing it with “${browse}”.`,
      ),
    );
  }
  if (status?.kind === "file") return;
  throw new ExplainedError(
    pick(
      `Ahí no hay ningún archivo. Búscalo con «${browse}».`,
      `There is no file there. Look for it with “${browse}”.`,
    ),
  );
}
