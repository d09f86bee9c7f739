import { platform } from "../../../platform/index.ts";
import { fnv1a64Hex } from "../../../shared/fnv_hash.ts";
import { isJsonObject } from "../../../shared/json/ordered_json.ts";
import { errorText, log } from "../../../shared/log.ts";

/** A translation that was kept for a title. */
export interface TranslatedSubtitleEntry {
  readonly language: string;
  readonly label: string;
  readonly filePath: string;
}

interface IndexEntry {
  readonly hash: string;
  readonly language: string;
  readonly label: string;
  /** When it was stored or read last, in milliseconds since the epoch. */
  readonly at: number;
}

/** By the key of the title, what was used last at the end. */
type Index = ReadonlyMap<string, readonly IndexEntry[]>;

declare module "../../../services/registry.ts" {
  interface Services {
    activeTranslationCache: SubtitleTranslationCache;
  }
}

/**
 * Translations of subtitles on the disk, one file for each text and language, and copies of others that the viewer chose.
 * What was used longest ago goes first.
 */
export class SubtitleTranslationCache {
  readonly #folder: string;
  readonly #mostFiles: number;
  /** Of texts that were stored or read since the start, by their hash. */
  readonly #fileNames = new Map<string, string>();
  #lastOperation: Promise<unknown> = Promise.resolve();

  /** Of the title that is played, which a translation belongs to unless another is named. */
  currentMediaKey: string | null = null;

  constructor(folder: string, mostFiles = 300) {
    this.#folder = folder;
    this.#mostFiles = mostFiles;
  }

  /** Null when there is none yet. */
  readTranslatedSubtitle(
    source: string,
    language: string,
    label: string,
    mediaKey = this.currentMediaKey,
  ): Promise<string | null> {
    return this.#inTurn(async () => {
      const hash = subtitleTranslationCacheKey(source);
      const path = this.#fileFor(hash, language);
      const { files } = platform();
      if ((await files.status(path)) === null) return null;
      const text = await files.readText(path);
      if (text.trim() === "") return null;
      this.#noteName(text, path);
      await files.setModified(path, Date.now()).catch(() => {});
      await this.#remember(mediaKey, hash, language, label);
      return text;
    });
  }

  saveTranslatedSubtitle(
    source: string,
    language: string,
    translated: string,
    label: string,
    mediaKey = this.currentMediaKey,
  ): Promise<void> {
    return this.#store(source, language, translated, label, mediaKey, true);
  }

  /** Unlike a save, leaves a file that is there already as it is. */
  keepTranslatedSubtitle(
    mediaKey: string,
    source: string,
    language: string,
    translated: string,
    label: string,
  ): Promise<void> {
    return this.#store(source, language, translated, label, mediaKey, false);
  }

  listTranslatedSubtitles(mediaKey: string): Promise<readonly TranslatedSubtitleEntry[]> {
    return this.#inTurn(async () => {
      const entries = (await this.#readIndex()).get(mediaKey) ?? [];
      const present = await this.#filePaths();
      return entries
        .map(({ hash, language, label }) => ({ language, label, filePath: this.#fileFor(hash, language) }))
        .filter(({ filePath }) => present.has(filePath));
    });
  }

  /**
   * For a text that is to be found again and lies nowhere else. Answers the name of its copy, which is the translation
   * itself where the text is one.
   */
  keepCopy(text: string): string {
    const hash = subtitleTranslationCacheKey(text);
    const name = this.#fileNames.get(hash) ?? `${hash}.srt`;
    this.#inTurn(async () => {
      await platform().files.createFolder(this.#folder);
      await platform().files.write(`${this.#folder}/${name}`, text);
      await this.#prune();
    }).catch((error) => log(`Unable to keep a subtitle: ${errorText(error)}`));
    return name;
  }

  readCopy(name: string): Promise<string> {
    return this.#inTurn(async () => {
      const path = `${this.#folder}/${name}`;
      const text = await platform().files.readText(path);
      this.#noteName(text, path);
      await platform()
        .files.setModified(path, Date.now())
        .catch(() => {});
      return text;
    });
  }

  #store(
    source: string,
    language: string,
    translated: string,
    label: string,
    mediaKey: string | null,
    replaces: boolean,
  ): Promise<void> {
    return this.#inTurn(async () => {
      if (translated.trim() === "") return;
      const hash = subtitleTranslationCacheKey(source);
      const path = this.#fileFor(hash, language);
      const { files } = platform();
      await files.createFolder(this.#folder);
      if (replaces || (await files.status(path)) === null) {
        await files.write(path, translated);
        this.#noteName(translated, path);
      }
      await this.#remember(mediaKey, hash, language, label);
      await this.#prune();
    });
  }

  /** One operation after another; one that fails holds up none of the next. */
  #inTurn<T>(operation: () => Promise<T>): Promise<T> {
    const result = this.#lastOperation.then(operation);
    this.#lastOperation = result.catch(() => {});
    return result;
  }

  #noteName(text: string, path: string): void {
    this.#fileNames.set(subtitleTranslationCacheKey(text), path.slice(this.#folder.length + 1));
  }

  #fileFor(hash: string, language: string): string {
    return `${this.#folder}/${hash}.${language.replace(/[^A-Za-z0-9_-]/g, "_")}.srt`;
  }

  get #indexPath(): string {
    return `${this.#folder}/index.json`;
  }

  /** One that can't be read is empty, and replaced at the next change. */
  async #readIndex(): Promise<Index> {
    try {
      const content: unknown = JSON.parse(await platform().files.readText(this.#indexPath));
      if (!isJsonObject(content)) return new Map();
      const lists = Object.entries(content).filter(([, entries]) => Array.isArray(entries));
      return new Map(lists.map(([mediaKey, entries]) => [mediaKey, (entries as unknown[]).flatMap(readEntry)]));
    } catch {
      return new Map();
    }
  }

  async #writeIndex(index: Index): Promise<void> {
    await platform().files.write(this.#indexPath, JSON.stringify(Object.fromEntries(index)));
  }

  async #remember(mediaKey: string | null, hash: string, language: string, label: string): Promise<void> {
    if (mediaKey === null) return;
    const index = await this.#readIndex();
    const others = (index.get(mediaKey) ?? []).filter((entry) => entry.hash !== hash || entry.language !== language);
    const entry = { hash, language, label: label.trim() || language, at: Date.now() };
    await this.#writeIndex(new Map(index).set(mediaKey, [...others, entry]));
  }

  async #filePaths(): Promise<ReadonlyMap<string, number>> {
    const entries = await platform()
      .files.list(this.#folder)
      .catch(() => []);
    const translations = entries.filter(({ name }) => name.endsWith(".srt"));
    return new Map(translations.map(({ name, modifiedMs }) => [`${this.#folder}/${name}`, modifiedMs]));
  }

  async #prune(): Promise<void> {
    const paths = [...(await this.#filePaths())].sort(([, a], [, b]) => b - a).map(([path]) => path);
    if (paths.length <= this.#mostFiles) return;
    for (const path of paths.slice(this.#mostFiles)) {
      await platform()
        .files.remove(path)
        .catch(() => {});
    }
    const present = await this.#filePaths();
    const isThere = ({ hash, language }: IndexEntry) => present.has(this.#fileFor(hash, language));
    const kept = [...(await this.#readIndex())].map(([key, entries]) => [key, entries.filter(isThere)] as const);
    await this.#writeIndex(new Map(kept.filter(([, entries]) => entries.length > 0)));
  }
}

/** The same for texts that differ in their line ends, or in the white space around them. */
function subtitleTranslationCacheKey(source: string): string {
  const text = source.replaceAll("\r\n", "\n").trim();
  return `${fnv1a64Hex(text)}_${text.length}`;
}

function readEntry(data: unknown): IndexEntry[] {
  if (!isJsonObject(data)) return [];
  const { hash, language, label, at } = data;
  if (typeof hash !== "string" || typeof language !== "string") return [];
  const name = typeof label === "string" && label ? label : language;
  return [{ hash, language, label: name, at: typeof at === "number" ? at : 0 }];
}
