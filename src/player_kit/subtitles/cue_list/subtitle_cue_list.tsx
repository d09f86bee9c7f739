import { useLayoutEffect, useMemo, useRef, useState } from "preact/hooks";
import type { TarvixSubtitle } from "../../../shared/subtitles/parse_subtitles.ts";
import type { SubtitleSync } from "../../../shared/subtitles/subtitle_sync.ts";
import { displaySize, FocusTile, linesToDraw, px, useVisibleLines } from "../../../ui_kit/index.ts";
import { cleanCueText, currentCueIndex, formatCueTime } from "./cue_text.ts";
import "./subtitle_cue_list.css";

const rowHeight = 64;
const rowsAbove = 2;
/** More than fit, for the moment before the list knows its height. */
const firstRows = 10;

/** What a dialog has beside the list, its own title and buttons. */
const besideList = 230;

function listHeight(): number {
  return Math.max(160, Math.min(420, displaySize().height - besideList));
}

interface SubtitleCueListProps {
  readonly cues: readonly TarvixSubtitle[];
  /** Where the film stood when the list was opened; it doesn't follow the film. */
  readonly position: number;
  readonly sync: SubtitleSync;
  readonly prompt: string;
  /** Given the time that the cue has in its file, in milliseconds. */
  readonly onSelected: (start: number) => void;
}

/** All that is said in a film, opened at what is said now. */
export function SubtitleCueList({ cues, position, sync, prompt, onSelected }: SubtitleCueListProps) {
  const current = useMemo(() => currentCueIndex(cues, position, sync), []);
  const [focused, setFocused] = useState(current);
  const scroller = useRef<HTMLDivElement>(null);
  const list = useRef<HTMLDivElement>(null);
  const top = Math.max(0, current - rowsAbove);
  useLayoutEffect(() => {
    scroller.current!.scrollTop = top * rowHeight;
  }, []);
  const visible = useVisibleLines(list, { axis: "vertical", count: cues.length, step: rowHeight });
  const range = visible.end > 0 ? visible : { first: top, end: top + firstRows };
  return (
    <div class="cue-list" style={{ height: px(listHeight()) }}>
      <p class="cue-list__prompt">{`${prompt}  (${formatCueTime(position)})`}</p>
      <div ref={scroller} class="cue-list__scroller">
        <div
          ref={list}
          class="cue-list__rows"
          style={{ height: px(cues.length * rowHeight) }}
          onFocusCapture={(event) => {
            const row = (event.target as HTMLElement).closest<HTMLElement>("[data-index]");
            setFocused(Number(row?.dataset.index));
          }}
        >
          {linesToDraw(range, focused, cues.length).map((index) => {
            const cue = cues[index]!;
            return (
              <div key={index} class="cue-list__row" data-index={index} style={{ top: px(index * rowHeight) }}>
                <FocusTile
                  viewKey={`subtitle-line-${index}`}
                  height={rowHeight}
                  selected={index === current}
                  autofocus={index === current}
                  onTap={() => onSelected(cue.start)}
                >
                  <span class="cue-list__cue">
                    <span class="cue-list__text">{cleanCueText(cue)}</span>
                    <time>{formatCueTime(cue.start)}</time>
                  </span>
                </FocusTile>
              </div>
            );
          })}
        </div>
      </div>
    </div>
  );
}
