import type { ComponentChildren } from "preact";
import { px } from "../pixels.ts";
import { type OverlayHandle, openOverlay } from "./overlay_stack.ts";
import "./bottom_sheet.css";

export interface BottomSheetOptions<T> {
  /** The accessible name. */
  readonly label: string;
  readonly content: (sheet: OverlayHandle<T>) => ComponentChildren;
  /** Default 640. */
  readonly maxWidth?: number;
  /** Greatest share of the screen's height, 0 to 1; default 0.9. */
  readonly heightShare?: number;
  /** Room left free below, such as for the cast bars; a function, where that changes while the sheet is open. */
  readonly bottomInset?: number | (() => number);
  /** For content whose own parts scroll: it shrinks to the room that there is. */
  readonly scrollsInside?: boolean;
  readonly barrierColor?: string;
  readonly dismissible?: boolean;
  /** For a look of its own. */
  readonly class?: string;
}

export function showBottomSheet<T = void>(options: BottomSheetOptions<T>): OverlayHandle<T> {
  const { label, maxWidth = 640, heightShare = 0.9, bottomInset = 0, barrierColor, dismissible } = options;
  return openOverlay<T>({
    kind: "sheet",
    dismissible,
    barrierColor,
    view: (handle) => {
      const inset = px(typeof bottomInset === "function" ? bottomInset() : bottomInset);
      return (
        <div
          class={`bottom-sheet ${options.class ?? ""}`}
          role="dialog"
          aria-modal="true"
          aria-label={label}
          data-scrolls-inside={options.scrollsInside || undefined}
          tabIndex={-1}
          style={{
            maxWidth: px(maxWidth),
            maxHeight: `calc(${heightShare * 100}% - ${inset})`,
            marginBottom: inset,
          }}
        >
          <SheetHandle close={() => handle.close()} />
          <div class="bottom-sheet__content">{options.content(handle)}</div>
        </div>
      );
    },
  });
}

const closingPull = 90;

/** Pulled down, it takes the sheet along and closes it. */
function SheetHandle({ close }: { close: () => void }) {
  const grabbed = (event: PointerEvent) => {
    const handle = event.currentTarget as HTMLElement;
    const sheet = handle.parentElement!;
    const start = event.clientY;
    let pull = 0;
    const move = ({ clientY }: PointerEvent) => {
      pull = Math.max(0, clientY - start);
      sheet.style.translate = `0 ${pull}px`;
    };
    const end = () => {
      handle.removeEventListener("pointermove", move);
      if (pull > closingPull) close();
      else sheet.style.translate = "";
    };
    handle.setPointerCapture(event.pointerId);
    handle.addEventListener("pointermove", move);
    handle.addEventListener("lostpointercapture", end, { once: true });
  };
  return <div class="bottom-sheet__handle" onPointerDown={grabbed} aria-hidden="true" />;
}
