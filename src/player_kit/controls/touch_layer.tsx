import type { ComponentChildren } from "preact";
import { useEffect, useRef } from "preact/hooks";

const holdMs = 450;
const doubleTapMs = 280;
const chainMs = 650;
const slackPx = 12;

/** The left, middle or right third of the picture. */
export type Side = -1 | 0 | 1;

/** A finger that moves up or down. */
export interface VerticalDrag {
  move(y: number): void;
  end?(): void;
}

interface TouchLayerProps {
  readonly class: string;
  /** Nothing is to be seen but the film, without a cursor. */
  readonly isQuiet: boolean;
  /** By a finger. */
  readonly tap: () => void;
  readonly click: () => void;
  readonly doubleClick: () => void;
  /** The mouse moves without a button pressed. */
  readonly hover: () => void;
  /** Also for each further tap that follows soon. */
  readonly doubleTap: (side: Side) => void;
  /** Null: nothing there can be dragged. `y` and `height` in pixels. */
  readonly drag: (half: "left" | "right", y: number, height: number) => VerticalDrag | null;
  /** A long press; what is answered ends it. Null: it is no more than a tap. */
  readonly hold?: () => (() => void) | null;
  readonly wheel?: (direction: number) => void;
  readonly children?: ComponentChildren;
}

type Touch = { x: number; y: number; drag: VerticalDrag | null; moved: boolean };

/** The picture as something to touch. What can be done here, keys can do too. */
export function TouchLayer(props: TouchLayerProps) {
  const touch = useRef<Touch | null>(null);
  const endHold = useRef<(() => void) | null>(null);
  const timers = useRef({ hold: 0, tap: 0 });
  const isMouse = useRef(true);
  const isTapped = useRef(false);
  const last = useRef<{ at: number; side: Side; wasSecond: boolean }>({ at: 0, side: 0, wasSecond: false });

  const release = () => {
    const { drag, moved } = touch.current ?? {};
    touch.current = null;
    clearTimeout(timers.current.hold);
    const wasHeld = endHold.current !== null;
    endHold.current?.();
    endHold.current = null;
    drag?.end?.();
    return !wasHeld && moved === false;
  };
  useEffect(
    () => () => {
      clearTimeout(timers.current.tap);
      release();
    },
    [],
  );

  const tapped = ({ clientX, currentTarget }: MouseEvent) => {
    if (isMouse.current) return props.click();
    const { left, width } = (currentTarget as HTMLElement).getBoundingClientRect();
    const share = (clientX - left) / width;
    const side = share < 1 / 3 ? -1 : share > 2 / 3 ? 1 : 0;
    const { at, side: lastSide, wasSecond } = last.current;
    const now = performance.now();
    const isSecond = side === lastSide && now - at < (wasSecond ? chainMs : doubleTapMs);
    last.current = { at: now, side, wasSecond: isSecond };
    clearTimeout(timers.current.tap);
    // Not at once: a second tap would meet what the first one brings under the finger
    if (isSecond) props.doubleTap(side);
    else timers.current.tap = window.setTimeout(props.tap, doubleTapMs);
  };

  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: keys do the same, wherever the focus is
    // biome-ignore lint/a11y/useKeyWithClickEvents: as above
    <div
      class={props.class}
      data-quiet={props.isQuiet || undefined}
      onPointerDown={(event) => {
        if (event.button !== 0) return;
        isMouse.current = event.pointerType === "mouse";
        event.currentTarget.setPointerCapture(event.pointerId);
        touch.current = { x: event.clientX, y: event.clientY, drag: null, moved: false };
        timers.current.hold = window.setTimeout(() => {
          endHold.current = props.hold?.() ?? null;
        }, holdMs);
      }}
      onPointerMove={(event) => {
        const start = touch.current;
        if (!start) {
          if (event.pointerType === "mouse") props.hover();
          return;
        }
        const [byX, byY] = [event.clientX - start.x, event.clientY - start.y];
        if (!start.moved && Math.hypot(byX, byY) > slackPx && !endHold.current) {
          clearTimeout(timers.current.hold);
          start.moved = true;
          if (event.pointerType !== "mouse" && Math.abs(byY) > Math.abs(byX)) {
            const { left, width, height } = event.currentTarget.getBoundingClientRect();
            const half = start.x - left <= width / 2 ? "left" : "right";
            start.drag = props.drag(half, event.clientY, height);
          }
        }
        start.drag?.move(event.clientY);
      }}
      onPointerUp={() => {
        isTapped.current = release();
      }}
      // Not before the click: it would meet whatever shows under the finger by then
      onClick={(event) => {
        if (isTapped.current) tapped(event);
        isTapped.current = false;
      }}
      onPointerCancel={release}
      onDblClick={() => {
        if (isMouse.current) props.doubleClick();
      }}
      onWheel={(event) => props.wheel?.(Math.sign(event.deltaY))}
      onContextMenu={(event) => event.preventDefault()}
    >
      {props.children}
    </div>
  );
}
