import { findOrNull } from "../../../services/registry.ts";
import { joinSubtitleBlocks, splitSubtitleBlocks } from "./subtitle_blocks.ts";
import { requestWebTranslation } from "./web_translation.ts";

const mostLines = 30;
const mostCharacters = 1400;
const pauseMs = 120;

/** The viewer doesn't want the translation any more. */
export class SubtitleTranslationCancelled extends Error {
  constructor() {
    super("Subtitle translation cancelled.");
    this.name = "SubtitleTranslationCancelled";
  }
}

export interface TranslationRequest {
  /** SRT or WebVTT. */
  readonly text: string;
  /** Of the subtitle; its kept translation is offered under this name. */
  readonly label: string;
  /** Code of the language to translate into. */
  readonly language: string;
  /** Asked before each request. */
  readonly isCancelled: () => boolean;
  /** From 0 to 1. */
  readonly onProgress?: (fraction: number) => void;
}

/** Whether there is anything to translate; a text without lines comes back as it is. */
export function hasCueLines(text: string): boolean {
  return splitSubtitleBlocks(text).some(({ texts }) => texts.length > 0);
}

/** A text that was translated before is not translated again. */
export async function translateSubtitleWithCache(request: TranslationRequest): Promise<string> {
  const { text, label, language, onProgress } = request;
  const cache = findOrNull("activeTranslationCache");
  // Another title may play by the time that it is done
  const mediaKey = cache?.currentMediaKey ?? null;
  const kept = await cache?.readTranslatedSubtitle(text, language, label, mediaKey).catch(() => null);
  if (kept) {
    onProgress?.(1);
    return kept;
  }
  const translated = await translateSubtitleText(request);
  if (translated !== text) {
    await cache?.saveTranslatedSubtitle(text, language, translated, label, mediaKey).catch(() => {});
  }
  return translated;
}

async function translateSubtitleText(request: TranslationRequest): Promise<string> {
  const blocks = splitSubtitleBlocks(request.text);
  const lines = blocks.flatMap(({ texts }) => texts);
  if (lines.length === 0) return request.text;
  const translated: string[] = [];
  while (translated.length < lines.length) {
    if (translated.length > 0) await new Promise((resolve) => setTimeout(resolve, pauseMs));
    translated.push(...(await translateBatch(nextBatch(lines, translated.length), request)));
    request.onProgress?.(translated.length / lines.length);
  }
  let at = 0;
  return joinSubtitleBlocks(
    blocks.map(({ heading, texts }) => ({ heading, texts: translated.slice(at, (at += texts.length)) })),
  );
}

/** As many lines as one request takes, at least one. */
function nextBatch(lines: readonly string[], from: number): readonly string[] {
  let end = from;
  for (let length = 0; end < lines.length && end - from < mostLines; end++) {
    if (end > from && length + lines[end]!.length > mostCharacters) break;
    length += lines[end]!.length + 1;
  }
  return lines.slice(from, end);
}

/** One line for each; what the service leaves out stays untranslated. */
async function translateBatch(
  lines: readonly string[],
  { language, isCancelled }: TranslationRequest,
): Promise<string[]> {
  const ask = (batch: readonly string[]) => {
    if (isCancelled()) throw new SubtitleTranslationCancelled();
    return requestWebTranslation(batch, language);
  };
  let answers = await ask(lines);
  if (answers.length !== lines.length) {
    answers = [];
    for (const line of lines) {
      const parts = await ask([line]);
      // A blank line would end the cue
      answers.push(parts.filter((part) => part.trim() !== "").join("\n"));
    }
  }
  return lines.map((line, at) => answers[at]!.trim() || line);
}
