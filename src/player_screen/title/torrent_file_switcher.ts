import { computed, type ReadonlySignal, signal } from "@preact/signals";
import type { InfoMedia } from "../../content_engine/options/info_media.ts";
import { errorText, log } from "../../shared/log.ts";
import { type TarvixTorrentFile, type TarvixTorrentMetadata, videoFiles } from "../../shared/torrent_status.ts";
import type { TorrentFileQuestion } from "../page_views.ts";

export interface TorrentFileSwitchHost {
  /** Keeps what plays waiting behind the application until the action has ended. */
  inFront(action: () => Promise<void>): Promise<void>;
  /** Null: nothing was chosen. */
  choose(question: TorrentFileQuestion): Promise<number | null>;
  /** Plays the torrent's chosen file from its beginning. */
  replay(option: InfoMedia): void;
}

/** Which video of a torrent plays. The viewer is asked once for each torrent, and whenever he wants. */
export class TorrentFileSwitcher {
  readonly #host: TorrentFileSwitchHost;
  readonly #metadata = signal<TarvixTorrentMetadata | null>(null);
  readonly #asked = new Set<string>();
  readonly #fileIndexByUrl = new Map<string, number>();
  #option: InfoMedia | null = null;
  #isAsking = false;

  /** The files that were chosen, by the torrent's address. */
  readonly fileIndexByUrl: ReadonlyMap<string, number> = this.#fileIndexByUrl;
  readonly hasMultipleFiles: ReadonlySignal<boolean> = computed(() => this.#videos.length > 1);

  constructor(host: TorrentFileSwitchHost) {
    this.#host = host;
  }

  /** The same torrent plays on. */
  takeOver(other: TorrentFileSwitcher): void {
    this.#option = other.#option;
    this.#metadata.value = other.#metadata.peek();
    for (const [url, index] of other.#fileIndexByUrl) this.#fileIndexByUrl.set(url, index);
    for (const url of other.#asked) this.#asked.add(url);
  }

  /** Another option is going to play. */
  setOption(option: InfoMedia): void {
    if (option.url !== this.#option?.url) this.#metadata.value = null;
    this.#option = option;
  }

  setTorrentMetadata(metadata: TarvixTorrentMetadata): void {
    this.#metadata.value = metadata;
    const url = this.#option?.url ?? "";
    if (this.#asked.has(url) || this.#fileIndexByUrl.has(url)) return;
    this.#asked.add(url);
    void this.switchToFile();
  }

  /** Sizes in bytes, of the video that plays and of all files; 0 as long as nothing is known. */
  get sizes(): { readonly file: number; readonly total: number } {
    const total = this.#metadata.peek()?.totalSize ?? 0;
    return { file: this.#playing?.length ?? total, total };
  }

  /** Has the viewer choose. */
  async switchToFile(): Promise<void> {
    const [option, metadata, playing] = [this.#option, this.#metadata.peek(), this.#playing];
    if (this.#isAsking || !option?.url || !metadata || !playing || !this.hasMultipleFiles.peek()) return;
    this.#isAsking = true;
    const { url } = option;
    try {
      await this.#host.inFront(async () => {
        const chosen = await this.#host.choose({
          torrentName: metadata.name,
          files: this.#videos,
          currentIndex: playing.index,
          largestIndex: this.#largest!.index,
        });
        if (chosen === null || chosen === playing.index || url !== this.#option?.url) return;
        log(`Cambiando el archivo torrent ${playing.index} por el archivo elegido ${chosen}.`);
        this.#fileIndexByUrl.set(url, chosen);
        this.#host.replay(option);
      });
    } catch (error) {
      log(`No se pudo abrir el archivo elegido del torrent: ${errorText(error)}`);
    } finally {
      this.#isAsking = false;
    }
  }

  get #videos(): readonly TarvixTorrentFile[] {
    const metadata = this.#metadata.value;
    return metadata ? videoFiles(metadata) : [];
  }

  /** Without a choice, the largest one. */
  get #playing(): TarvixTorrentFile | undefined {
    const chosen = this.#fileIndexByUrl.get(this.#option?.url ?? "");
    return this.#videos.find(({ index }) => index === chosen) ?? this.#largest;
  }

  get #largest(): TarvixTorrentFile | undefined {
    return this.#videos.toSorted((a, b) => b.length - a.length)[0];
  }
}
