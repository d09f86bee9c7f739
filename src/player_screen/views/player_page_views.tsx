/*
 * Gives the page controller its views: the overlay over the film, the controls, and the sheets for
 * episodes, sources and torrent files. The sheets opened here go through one gate that lets a
 * single one be open. The same sheet openers are handed to the overlay and to the controls, so
 * both obey that gate.
 */
import type { ComponentChildren, RefObject } from "preact";
import type { ControlsStateBase } from "../../page_player/controls/controls_state_base.ts";
import { lazyView, overlays } from "../../ui_kit/index.ts";
import type { PlayerPageController } from "../page/player_page_controller.ts";
import type { PlayerPageViews, TorrentFileQuestion } from "../page_views.ts";
import { controlsConfigurationFor } from "./controls/page_controls.tsx";
import type { PageSheets } from "./controls/player_action_row.tsx";
import { showEpisodesSheet } from "./episodes/episodes_sheet.tsx";
import { isFilmCovered, PlayerOverlay } from "./overlays/player_overlays.tsx";
import { panelPlayerOf } from "./panel_player.ts";
import { showVideoSourceSection } from "./sources/video_source_section.tsx";
import { showTorrentFileChooserDialog } from "./torrent_files/torrent_file_chooser_dialog.tsx";

const PageControlsOverlay = lazyView(
  async () => (await import("./controls/page_controls_overlay.tsx")).PageControlsOverlay,
);

/** The page's sheets, of which one is open at a time, and what it shows over its player. */
export class PageViews implements PlayerPageViews {
  readonly #page: PlayerPageController;
  /** Those of a TV, while they are there. */
  readonly #controls: RefObject<ControlsStateBase | null> = { current: null };
  #isSheetOpen = false;

  constructor(page: PlayerPageController) {
    this.#page = page;
  }

  get overlay(): ComponentChildren {
    // Picking a source from the overlay passes the same gate as the button in the controls.
    return <PlayerOverlay page={this.#page} onPickSource={this.#sheets.showSources} />;
  }

  controlsFor(optionTitle: string | null) {
    const props = { page: this.#page, sheets: this.#sheets };
    return controlsConfigurationFor({
      ...props,
      optionTitle,
      customControls: <PageControlsOverlay {...props} shownBy={this.#controls} />,
    });
  }

  async showEpisodes(): Promise<void> {
    await this.#presentExclusive(() => showEpisodesSheet(this.#page));
  }

  chooseTorrentFile(question: TorrentFileQuestion): Promise<number | null> {
    return this.#presentExclusive(() => showTorrentFileChooserDialog(panelPlayerOf(this.#page), question));
  }

  /**
   * Closes one thing per call, the topmost first: an open overlay, then the control bars. False
   * means that nothing was closed here and the caller may go on.
   */
  closeTopmost(): boolean {
    if (overlays.closeTop()) return true;
    const bars = this.#controls.current?.bars;
    // Bars under a covering overlay are not seen, so hiding them must not use up the call.
    if (!bars?.areShown.peek() || isFilmCovered(this.#page)) return false;
    bars.hide();
    return true;
  }

  /**
   * These are arrow functions because the field is set up before the constructor body assigns the
   * page; they read it only when called.
   */
  readonly #sheets: PageSheets = {
    showEpisodes: () => void this.showEpisodes(),
    showSources: () => void this.#presentExclusive(() => showVideoSourceSection(panelPlayerOf(this.#page))),
  };

  /** Null when another sheet is open. */
  async #presentExclusive<T>(show: () => Promise<T>): Promise<T | null> {
    // A second request is dropped, not queued.
    if (this.#isSheetOpen) return null;
    this.#isSheetOpen = true;
    try {
      return await show();
    } finally {
      // Cleared even when a sheet fails, or no other could be opened afterwards.
      this.#isSheetOpen = false;
    }
  }
}
