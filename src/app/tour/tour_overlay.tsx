/*
 * Walks the user through a list of steps: a hole is drawn around the step's control, and a card
 * beside it shows the topic's title and answer. The `index` signal picks the step, the step's
 * target is measured into a box, and that box places both hole and card. Skip, the last step's
 * button and the back handler all call `onEnd`, and the owner has to take the overlay away.
 * `steps` must hold at least one entry, since the current one is read unchecked.
 */
import { useSignal } from "@preact/signals";
import type { CSSProperties } from "preact";
import { useEffect, useLayoutEffect, useRef, useState } from "preact/hooks";
import { backPriority } from "../../navigation/navigator.ts";
import { find } from "../../services/registry.ts";
import { displaySize, keepFocusInside, PillButton, pick, px } from "../../ui_kit/index.ts";
import type { HelpTopic } from "./help_topics.ts";
import { type TourTarget, tourControl } from "./tour_targets.ts";
import "./tour_overlay.css";

const margin = 6;

type Box = Readonly<Record<"left" | "top" | "right" | "bottom", number>>;

export interface TourStep {
  readonly topic: HelpTopic;
  readonly target: TourTarget;
}

interface TourOverlayProps {
  readonly steps: readonly TourStep[];
  readonly onEnd: () => void;
}

/** All but one control is dimmed; a card says what it is for. */
export function TourOverlay({ steps, onEnd }: TourOverlayProps) {
  const index = useSignal(0);
  const card = useRef<HTMLDivElement>(null);
  const { topic, target } = steps[index.value]!;
  const box = useBoxOf(target);
  const isLast = index.value === steps.length - 1;

  useLayoutEffect(() => keepFocusInside(card.current!), []);
  useEffect(
    () =>
      find("navigator").onBack({
        name: "guided-tour",
        priority: backPriority.overlay,
        handle() {
          onEnd();
          return true;
        },
      }),
    [onEnd],
  );

  const { height } = displaySize();
  // The card goes above a control whose middle lies in the lower half. With a height of 720 and a
  // box from 600 to 640, the middle is 620, so the card gets a `bottom` of 720 - 600 + 20 = 140.
  const isAbove = (box.top + box.bottom) / 2 > height / 2;
  const hole: CSSProperties = {
    left: px(box.left - margin),
    top: px(box.top - margin),
    width: px(box.right - box.left + 2 * margin),
    height: px(box.bottom - box.top + 2 * margin),
  };
  // Below a tall control the top stops at height - 220. With a height of 400 and a box from 100 to
  // 250 it is min(270, 180) = 180, so the card covers part of the control rather than sliding
  // further down.
  const place: CSSProperties = isAbove
    ? { bottom: px(height - box.top + 20) }
    : { top: px(Math.min(box.bottom + 20, height - 220)) };
  return (
    <div class="tour-overlay">
      <div class="tour-overlay__hole" style={hole} />
      <div
        ref={card}
        class="tour-overlay__card"
        style={{ ...place, "--target": px((box.left + box.right) / 2) } as CSSProperties}
        role="dialog"
        aria-modal="true"
        aria-labelledby="tour-title"
        tabIndex={-1}
      >
        <h2 id="tour-title">{topic.title()}</h2>
        <p aria-live="polite">{topic.answer()}</p>
        <footer data-focus-group="nearest">
          <span class="tour-overlay__count">
            {index.value + 1} / {steps.length}
          </span>
          {!isLast && <PillButton small look="plain" label={pick("Omitir", "Skip")} onTap={onEnd} />}
          <PillButton
            small
            autofocus
            look="filled"
            label={isLast ? pick("Listo", "Done") : pick("Siguiente", "Next")}
            onTap={() => {
              if (isLast) onEnd();
              else index.value++;
            }}
          />
        </footer>
      </div>
    </div>
  );
}

/** In logical pixels. */
function useBoxOf(target: TourTarget): Box {
  const [, measureAgain] = useState(0);
  useEffect(() => {
    // The box isn't stored: the counter only forces a render, and each render measures anew.
    const measure = () => measureAgain((count) => count + 1);
    // By then the other layout is there
    const resized = () => requestAnimationFrame(() => requestAnimationFrame(measure));
    window.addEventListener("resize", resized);
    return () => window.removeEventListener("resize", resized);
  }, []);
  // The browser measures in window pixels. With an `innerWidth` of 1920 and a display width of 960
  // the zoom is 2, and a left edge at 400 becomes 200.
  const zoom = innerWidth / displaySize().width;
  const control = tourControl(target);
  // In the middle, when this layout has no such control
  const { left, top, right, bottom } = control?.getBoundingClientRect() ?? new DOMRect(innerWidth / 2, innerHeight / 2);
  return { left: left / zoom, top: top / zoom, right: right / zoom, bottom: bottom / zoom };
}
