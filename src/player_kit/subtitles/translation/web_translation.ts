import { platform } from "../../../platform/index.ts";
import { findOrNull } from "../../../services/registry.ts";
import { errorText } from "../../../shared/log.ts";

declare module "../../../services/registry.ts" {
  interface Services {
    /** Where the service is, without a slash at the end. */
    translationService: string;
    /** Asks the service in a way of its own; answers the body. */
    nativeTranslationFetch: (url: string, signal: AbortSignal) => Promise<string>;
  }
}

const attempts = 3;
const pauseMs = 400;
const limitMs = 15_000;
/** In bytes; what is asked for at once is much shorter. */
const largestAnswer = 1024 * 1024;

/** The lines that the service answers, which may be more or fewer. Fails after three attempts. */
export async function requestWebTranslation(lines: readonly string[], language: string): Promise<string[]> {
  const query = `client=gtx&sl=auto&tl=${language}&dt=t&q=${encodeURIComponent(lines.join("\n"))}`;
  let failure: unknown;
  for (let attempt = 0; attempt < attempts; attempt++) {
    if (attempt > 0) await new Promise((resolve) => setTimeout(resolve, attempt * pauseMs));
    try {
      const service = findOrNull("translationService");
      if (!service) throw new Error("No translation service is configured.");
      return readTranslation(await fetchText(`${service}/translate_a/single?${query}`));
    } catch (error) {
      failure = error;
    }
  }
  throw new Error(`Subtitle translation request failed: ${errorText(failure)}`);
}

async function fetchText(url: string): Promise<string> {
  const signal = AbortSignal.timeout(limitMs);
  const nativeFetch = findOrNull("nativeTranslationFetch");
  if (nativeFetch) return nativeFetch(url, signal);
  const answer = await platform().createHttpClient().request({ url, signal, maxBytes: largestAnswer });
  if (answer.status === 200) return answer.text();
  await answer.body.cancel();
  throw new Error(`HTTP ${answer.status}`);
}

/** [[[translated, …], …], …], each piece with the line ends that belong to it. */
function readTranslation(body: string): string[] {
  const answer: unknown = JSON.parse(body);
  const pieces: unknown = Array.isArray(answer) ? answer[0] : null;
  if (!Array.isArray(pieces)) throw new Error("Unexpected translation payload.");
  return pieces
    .filter(Array.isArray)
    .map(([translated]) => String(translated ?? ""))
    .join("")
    .split("\n");
}
