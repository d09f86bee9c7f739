/*
 * Holds what the media library shows and runs its actions. A load asks the engine for entries and
 * puts the outcome into private signals, from which the views are served through read-only ones.
 * While the library shows, a signature of the web and torrent downloads is watched, and a change
 * of it starts a quiet reload. Playing and casting share one path that marks the entry as busy,
 * opens it as a source and reports a failure. One instance, kept in the service registry, serves
 * the callers of mediaLibraryState.
 */
import { computed, effect, type ReadonlySignal, signal } from "@preact/signals";
import { platform } from "../../../platform/index.ts";
import type { TarvixDataSource } from "../../../player_kit/sources/data_source.ts";
import { findOrNull, put } from "../../../services/registry.ts";
import { pick, reasonText } from "../../../ui_kit/index.ts";
import { deviceMediaKinds, type LibraryItem } from "../../engine/library/library_item.ts";
import { librarySignature } from "../../engine/library/library_items.ts";
import { loadMediaLibrary, type MediaLibraryResult } from "../../engine/library/load_media_library.ts";
import { openLibraryItem } from "../../engine/library/open_library_item.ts";
import { openFilm } from "../opening_film.ts";
import { playLocalMedia } from "../play_local_media.ts";
import { showDownloadsMessage } from "../show_downloads_message.ts";

declare module "../../../services/registry.ts" {
  interface Services {
    mediaLibraryState: MediaLibraryState;
  }
}

const libraryLayouts = ["grid", "folders"] as const;
type LibraryLayout = (typeof libraryLayouts)[number];
export const libraryFilters = ["all", ...deviceMediaKinds] as const;
export type LibraryFilter = (typeof libraryFilters)[number];

const layoutKey = "lumora.media_library_view.v1";
const reloadDelayMs = 300;

/** What the library shows. It stays while other pages show, so that the viewer comes back to the same place. */
export class MediaLibraryState {
  /**
   * Null until a load has succeeded, so the permission flags below read false until then.
   */
  readonly #result = signal<MediaLibraryResult | null>(null);
  /**
   * True from the start, so that the first drawing shows progress rather than an empty library.
   */
  readonly #loading = signal(true);
  readonly #error = signal<string | null>(null);
  readonly #layout = signal<LibraryLayout>("grid");
  readonly #busyPaths = signal<ReadonlySet<string>>(new Set());
  /**
   * `records.value` is read here so that the computed value depends on it whatever
   * recordsNewestFirst reads; an empty array is truthy, so the empty signature is left for the
   * case without either service.
   */
  readonly #signature = computed(() => {
    const web = findOrNull("mediaDownloads");
    const torrents = findOrNull("torrentDownloads");
    return web?.records.value || torrents
      ? librarySignature(web?.recordsNewestFirst() ?? [], torrents?.tasks.value ?? [])
      : "";
  });
  #lastLoad = 0;
  #shownLoad = 0;

  readonly items = computed(() => this.#result.value?.items ?? []);
  readonly permissionGranted = computed(() => this.#result.value?.permissionGranted ?? false);
  readonly permissionPermanentlyDenied = computed(() => this.#result.value?.permissionPermanentlyDenied ?? false);
  readonly loading: ReadonlySignal<boolean> = this.#loading;
  /** Of the last load; the entries of the one before stay. */
  readonly error: ReadonlySignal<string | null> = this.#error;
  readonly layout: ReadonlySignal<LibraryLayout> = this.#layout;
  /** Of the entries that are being opened or cast. */
  readonly busyPaths: ReadonlySignal<ReadonlySet<string>> = this.#busyPaths;
  readonly filter = signal<LibraryFilter>("all");
  readonly filteredItems = computed(() => {
    const filter = this.filter.value;
    return filter === "all" ? this.items.value : this.items.value.filter(({ kind }) => kind === filter);
  });

  /** Follows the downloads for as long as the library shows. */
  show(): () => void {
    void this.#readLayout();
    // Progress is signalled only while no load has succeeded yet.
    void this.load({ silent: this.#result.peek() !== null });
    let timer: ReturnType<typeof setTimeout> | undefined;
    // The load above already covers this state, so the first run of the effect, which sees the
    // same signature, starts nothing.
    let known = this.#signature.peek();
    const stop = effect(() => {
      const signature = this.#signature.value;
      if (signature === known) return;
      known = signature;
      clearTimeout(timer);
      // Each change starts the wait anew: three changes within 100 ms give one load, 300 ms after
      // the last.
      timer = setTimeout(() => void this.load({ silent: true }), reloadDelayMs);
    });
    return () => {
      stop();
      clearTimeout(timer);
    };
  }

  /** `silent`: what shows stays as it is until the new entries are there. */
  async load({ silent = false, requestPermission = false } = {}): Promise<void> {
    const number = ++this.#lastLoad;
    if (!silent) {
      this.#loading.value = true;
      this.#error.value = null;
    }
    let result: MediaLibraryResult | null = null;
    let error: string | null = null;
    try {
      result = await loadMediaLibrary({ requestPermission });
    } catch (failure) {
      error = reasonText(failure);
    }
    // A load that began later knows more
    if (number < this.#shownLoad) return;
    // With loads 1 and 2 under way, if 2 ends first this becomes 2 and the late 1 is dropped; if 1
    // ends first it shows until 2 replaces it.
    this.#shownLoad = number;
    if (result) this.#result.value = result;
    this.#error.value = error;
    this.#loading.value = false;
  }

  /** Where the user says which media of the device may be shown. */
  async openDeviceSettings(): Promise<void> {
    await platform().permissions.openSettings();
    await this.load({ silent: true });
  }

  setLayout(layout: LibraryLayout): void {
    if (layout === this.#layout.peek()) return;
    this.#layout.value = layout;
    void platform().preferences.setString(layoutKey, layout);
  }

  async play(item: LibraryItem): Promise<void> {
    const failure = pick("No se pudo abrir el archivo", "The file could not be opened");
    await openFilm((mayShow) => this.#use(item, failure, (source) => playLocalMedia(source, item.title, mayShow)));
  }

  async cast(item: LibraryItem): Promise<void> {
    const cast = findOrNull("castSessionController");
    if (!cast?.sessionConnected.peek())
      return showDownloadsMessage(
        pick("Conecta un Chromecast o AirPlay primero.", "Connect a Chromecast or AirPlay first."),
      );
    await this.#use(item, pick("No se pudo enviar el archivo", "The file could not be cast"), (source) =>
      cast.castOpenContent(source, item.title),
    );
  }

  /** One action at a time for each entry. */
  async #use(item: LibraryItem, failure: string, action: (source: TarvixDataSource) => Promise<unknown>) {
    const { path } = item;
    // No await lies between this check and the mark, so two quick taps can't both get through.
    if (this.#busyPaths.peek().has(path)) return;
    // A new Set, since a signal notifies only when its value is replaced.
    this.#busyPaths.value = new Set([...this.#busyPaths.peek(), path]);
    try {
      // The entry stays busy until the action's own promise settles, not just while the source is
      // opened.
      await action(await openLibraryItem(item));
    } catch (error) {
      showDownloadsMessage(`${failure}: ${reasonText(error)}`);
    } finally {
      // Starts from the current set, as other entries may have come or gone during the wait.
      this.#busyPaths.value = new Set([...this.#busyPaths.peek()].filter((other) => other !== path));
    }
  }

  async #readLayout(): Promise<void> {
    const before = this.#layout.peek();
    const stored = await platform().preferences.getString(layoutKey);
    const known = libraryLayouts.find((layout) => layout === stored);
    // A layout chosen while the preference was being read wins over the stored one, and an unknown
    // stored text is ignored.
    if (known && this.#layout.peek() === before) this.#layout.value = known;
  }
}

/** The one of the application. */
export function mediaLibraryState(): MediaLibraryState {
  return findOrNull("mediaLibraryState") ?? put("mediaLibraryState", new MediaLibraryState());
}
