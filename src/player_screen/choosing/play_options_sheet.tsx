/*
 * Draws the sheet in which a source is chosen, from what the controller holds at each render.
 * While a search runs, the options found so far stand above placeholder rows; once it ends without
 * any, an empty state offers to search again. A tap hands the option's place in the list to the
 * caller, and a retry goes straight to the controller. The sheet itself keeps nothing but a
 * reference to its list.
 */
import { useLayoutEffect, useRef } from "preact/hooks";
import type { InfoMedia } from "../../content_engine/options/info_media.ts";
import type { MediaOptionsController } from "../../content_engine/options/media_options_controller.ts";
import { isTorrentSource, sourceDisplayLabel } from "../../content_engine/options/option_facts.ts";
import { find } from "../../services/registry.ts";
import type { ItemBox } from "../../shared/messages/index.ts";
import {
  EmptyState,
  inputMode,
  MovieIcon,
  PlayIcon,
  ProgressRing,
  pick,
  RetryButton,
  TorrentIcon,
  WebsiteIcon,
} from "../../ui_kit/index.ts";
import "./play_options_sheet.css";

interface PlayOptionsSheetProps {
  readonly controller: MediaOptionsController;
  readonly item: ItemBox;
  /**
   * Receives a place in the controller's options, not the option, so it holds only while earlier
   * entries stay where they are.
   */
  readonly choose: (index: number) => void;
}

/**
 * A function, so that the language is picked at each call and not once on loading.
 */
export const noSourcesText = () => pick("No se encontraron fuentes de video", "No video sources were found");

/** As many as there is room for. */
const waitingRows = ["first", "second", "third", "fourth", "fifth"];

/** The ways to play a title, each as soon as its site has answered. */
export function PlayOptionsSheet({ controller, item, choose }: PlayOptionsSheetProps) {
  const options = controller.options.value;
  const isSearching = controller.isRequestRunning;
  const hasOptions = options.length > 0;
  const list = useRef<HTMLDivElement>(null);
  // Depends on whether there are options, not on how many: focus goes to the first row when the
  // first option arrives, and later ones don't pull it back. By then the list is in the document,
  // and its first button is an option, since the placeholders are plain blocks.
  useLayoutEffect(() => {
    // The remote control needs a place to start from; the options came after the sheet.
    if (hasOptions && inputMode.value === "keys") list.current!.querySelector("button")!.focus({ preventScroll: true });
  }, [hasOptions]);

  // Placeholders fill up to five rows: with two options three remain, and from five options on
  // there are none.
  return (
    <div class="play-options">
      <header class="play-options__header">
        <div class="play-options__titles">
          <h2 class="play-options__title">{item.title}</h2>
          <p class="play-options__state" role="status">
            {stateText(options.length, isSearching)}
          </p>
        </div>
        {isSearching && <ProgressRing size={24} />}
      </header>
      {hasOptions || isSearching ? (
        <div ref={list} class="play-options__list">
          {options.map((option, index) => (
            // By place: the list only grows, and two options may be alike.
            <OptionRow key={index} option={option} index={index} onTap={() => choose(index)} />
          ))}
          {isSearching &&
            waitingRows.slice(options.length).map((row) => <div key={row} class="play-options__skeleton" />)}
        </div>
      ) : (
        <EmptyState icon={MovieIcon} title={noSourcesText()}>
          <RetryButton onTap={() => controller.requestPlayOptions()} autofocus />
        </EmptyState>
      )}
    </div>
  );
}

function stateText(count: number, isSearching: boolean): string {
  // Without options or a search the line stays empty, because the empty state already says that
  // nothing was found.
  if (count === 0) return isSearching ? pick("Buscando fuentes...", "Looking for sources...") : "";
  return count === 1 ? pick("1 fuente", "1 source") : pick(`${count} fuentes`, `${count} sources`);
}

interface OptionRowProps {
  readonly option: InfoMedia;
  readonly index: number;
  readonly onTap: () => void;
}

function OptionRow({ option, index, onTap }: OptionRowProps) {
  const label = sourceDisplayLabel(option, index);
  const site = find("appStateController").sites.get(option.provId);
  // An empty alias gives way to the site's name, and an unknown site drops out. What repeats the
  // label is left out too: label "Site", alias "Site" and subtitle "1080p" show just "1080p"
  // below.
  const details = [site?.alias || site?.name, option.subtitle.trim()].filter((text) => text && text !== label);
  // The order decides: an option with web view arguments gets the website icon even if it is also
  // a torrent.
  const SourceIcon = option.webViewModelArgs ? WebsiteIcon : isTorrentSource(option) ? TorrentIcon : PlayIcon;
  return (
    <button type="button" class="play-options__row" data-key={`option-${index}`} onClick={onTap}>
      <span class="play-options__icon">
        <SourceIcon size={20} aria-hidden="true" />
      </span>
      <span class="play-options__text">
        <strong class="play-options__label">{label}</strong>
        {details.length > 0 && <span class="play-options__detail">{details.join(" · ")}</span>}
      </span>
    </button>
  );
}
