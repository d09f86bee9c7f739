/*
 * Draws the subtitles on offer as one radio group, with a row for none at the top and a translate
 * button beside each entry. It keeps no choice of its own: the caller passes the chosen index in
 * and hears of taps through the two callbacks.
 */
import { useLayoutEffect, useRef } from "preact/hooks";
import { PillButton, pick, RadioOptionRow, TranslateIcon } from "../../ui_kit/index.ts";
import type { CastSubtitleFile } from "../subtitles/subtitle_files.ts";
import { canTranslate } from "./subtitle_entries.ts";

interface SubtitleListProps {
  readonly entries: readonly CastSubtitleFile[];
  /** -1: none. */
  readonly chosen: number;
  readonly choose: (index: number) => void;
  /**
   * Gets the file and not its index; asking for a translation doesn't choose the entry.
   */
  readonly translate: (file: CastSubtitleFile) => void;
}

export function SubtitleList({ entries, chosen, choose, translate }: SubtitleListProps) {
  const list = useRef<HTMLDivElement>(null);
  // Runs once the rows are in place and before they are painted, so an entry that is added and
  // chosen together can be found. "nearest" leaves a row that is already visible where it is.
  useLayoutEffect(() => {
    list.current!.querySelector('[aria-checked="true"]')?.scrollIntoView({ block: "nearest" });
  }, [chosen]);
  // The index is part of each key because two entries may share an address.
  return (
    <div ref={list} class="track-sheet__list" role="radiogroup" aria-label={pick("Subtítulos", "Subtitles")}>
      <RadioOptionRow
        isChecked={chosen === -1}
        label={pick("Sin subtítulos", "No subtitles")}
        onTap={() => choose(-1)}
      />
      {entries.map((entry, index) => (
        <div key={`${index} ${entry.track.url}`} class="track-sheet__subtitle">
          <RadioOptionRow
            isChecked={index === chosen}
            label={<span class="track-sheet__label">{entry.track.label}</span>}
            detail={detailOf(entry)}
            onTap={() => choose(index)}
          />
          <TranslateButton isPossible={canTranslate(entry)} run={() => translate(entry)} />
        </div>
      ))}
    </div>
  );
}

function TranslateButton({ isPossible, run }: { readonly isPossible: boolean; readonly run: () => void }) {
  // The name changes with the state, so that a disabled button tells why it can't be used.
  const name = isPossible
    ? pick("Traducir", "Translate")
    : pick("Solo se pueden traducir SRT y VTT", "Only SRT and VTT can be translated");
  return <PillButton look="plain" icon={TranslateIcon} name={name} disabled={!isPossible} onTap={run} />;
}

/**
 * A kept Spanish translation reads "ES · Saved translation", and a track inside the film without a
 * known language just "HLS". When nothing applies the text is empty.
 */
function detailOf({ track, hlsTrackId, keptTranslation }: CastSubtitleFile): string {
  const parts = [
    track.language !== "und" && track.language.toUpperCase(),
    hlsTrackId !== null && "HLS",
    keptTranslation && pick("Traducción guardada", "Saved translation"),
  ];
  return parts.filter(Boolean).join(" · ");
}
