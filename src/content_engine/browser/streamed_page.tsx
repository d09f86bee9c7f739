import { useSignal, useSignalEffect } from "@preact/signals";
import type { ComponentChildren } from "preact";
import { useEffect, useRef, useState } from "preact/hooks";
import { find } from "../../services/registry.ts";
import type { ViewEvent, ViewInput, ViewSize, WebPageRequest } from "../../shared/browser_service.ts";
import { displayScale } from "../../ui_kit/index.ts";
import { callBrowser, faultOf, listenToView } from "./driven_browser.ts";
import { TvPointerOverlay } from "./tv_pointer_overlay.tsx";
import { clickInputs, keyInput, mouseInput, touchInput, wheelInput } from "./view_input.ts";
import "./streamed_page.css";

interface StreamedPageProps {
  readonly request: WebPageRequest;
  /** Runs in the page until it gives something. */
  readonly script?: string | null;
  /** What the page is, for those who can't see it. */
  readonly label: string;
  /** Whether the arrow keys of a TV's remote control are for this page. */
  readonly hasRemote: boolean;
  /** Hears of everything but the pictures. */
  readonly onEvent: (event: Exclude<ViewEvent, { kind: "picture" }>) => void;
  /** Becomes true while the page shows something in full screen, and false to end that. */
  readonly isFullscreen?: boolean;
  /** Below the page. */
  readonly children?: ComponentChildren;
}

/** More would cost much and show nothing. */
const largestScale = 2;
let lastView = 0;

/** A page of the browser that the host drives: its pictures are shown, and what the user does goes back to it. */
export function StreamedPage(props: StreamedPageProps) {
  const { request, script = null, label, hasRemote, isFullscreen = false } = props;
  const [view] = useState(() => `view ${++lastView}`);
  const frame = useRef<HTMLDivElement>(null);
  const surface = useRef<HTMLTextAreaElement>(null);
  const picture = useRef<HTMLImageElement>(null);
  const isTyping = useSignal(false);
  const hear = useRef(props.onEvent);
  hear.current = props.onEvent;

  const send = (input: ViewInput | null) => {
    if (input) void callBrowser("sendInput", { view, input }).catch(() => {});
  };

  useEffect(() => {
    const area = surface.current!;
    const stop = listenToView(view, (event) => {
      if (event.kind === "picture") return show(picture.current!, event.jpeg, () => seen(event.picture));
      if (event.kind === "typing") isTyping.value = event.isOn;
      hear.current(event);
    });
    const seen = (number: number) => void callBrowser("pictureSeen", { view, picture: number }).catch(() => {});
    let isOpen = false;
    const resized = new ResizeObserver(() => {
      const size = sizeOf(area);
      if (size.width === 0 || size.height === 0) return;
      const call = isOpen
        ? callBrowser("resizeView", { view, size })
        : callBrowser("openView", { view, page: request, script, size });
      isOpen = true;
      call.catch((error: unknown) => {
        hear.current({ view, kind: "failed", code: faultOf(error), message: String(error) });
      });
    });
    resized.observe(area);
    area.focus({ preventScroll: true });
    return () => {
      resized.disconnect();
      stop();
      void callBrowser("closeView", { view }).catch(() => {});
    };
  }, []);

  const wasFullscreen = useRef(false);
  useEffect(() => {
    if (wasFullscreen.current && !isFullscreen) void callBrowser("leaveFullscreen", { view }).catch(() => {});
    wasFullscreen.current = isFullscreen;
  }, [isFullscreen]);

  const mouse = (event: MouseEvent) => {
    if (event.type === "mousedown") {
      event.preventDefault();
      surface.current!.focus({ preventScroll: true });
    }
    send(mouseInput(surface.current!, event));
  };
  const touch = (event: TouchEvent) => {
    // Without this the browser would add mouse events of its own.
    event.preventDefault();
    if (event.type === "touchstart") surface.current!.focus({ preventScroll: true });
    send(touchInput(surface.current!, event));
  };
  const key = (event: KeyboardEvent) => {
    const input = keyInput(event);
    if (!input) return;
    event.preventDefault();
    event.stopPropagation();
    send(input);
  };
  /** Text that came without keys: from a keyboard on the screen, or pasted. */
  const text = () => {
    const area = surface.current!;
    if (area.value) send({ kind: "text", text: area.value });
    area.value = "";
  };

  return (
    <div ref={frame} class="streamed-page">
      <div class="streamed-page__view">
        <img ref={picture} class="streamed-page__picture" alt="" />
        <textarea
          ref={surface}
          class="streamed-page__surface"
          aria-label={label}
          autocomplete="off"
          autocapitalize="off"
          spellcheck={false}
          inputMode={isTyping.value ? "text" : "none"}
          data-autofocus
          onMouseDown={mouse}
          onMouseMove={mouse}
          onMouseUp={mouse}
          onPointerDown={({ pointerId }) => surface.current!.setPointerCapture(pointerId)}
          onContextMenu={(event) => event.preventDefault()}
          onWheel={(event) => {
            event.preventDefault();
            send(wheelInput(surface.current!, event));
          }}
          onTouchStart={touch}
          onTouchMove={touch}
          onTouchEnd={touch}
          onTouchCancel={touch}
          onKeyDown={key}
          onKeyUp={key}
          onInput={(event) => {
            if (!(event as InputEvent).isComposing) text();
          }}
          onCompositionEnd={text}
        />
      </div>
      {props.children}
      {hasRemote && <RemotePointer frame={frame} surface={surface} send={send} />}
    </div>
  );
}

interface RemotePointerProps {
  readonly frame: { readonly current: HTMLElement | null };
  /** The page's part of the frame. */
  readonly surface: { readonly current: HTMLElement | null };
  readonly send: (input: ViewInput) => void;
}

/** Presses what lies under it: the page, or a button beside the page. */
function RemotePointer({ frame, surface, send }: RemotePointerProps) {
  const { pointerPosition } = find("appStateController");
  useEffect(() => {
    const { x, y } = pointerPosition.value;
    const { clientWidth, clientHeight } = surface.current!;
    // Hardly to be seen in the corner where it has never been moved from.
    if (x === 0 && y === 0) pointerPosition.value = { x: clientWidth / 2, y: clientHeight / 2 };
  }, []);
  useSignalEffect(() => {
    const still = {
      kind: "mouse",
      type: "mouseMoved",
      button: "none",
      buttons: 0,
      clickCount: 0,
      modifiers: 0,
    } as const;
    send({ ...still, ...pointerPosition.value });
  });
  return (
    <TvPointerOverlay
      onSelect={(x, y) => {
        const button = buttonAt(frame.current!, x, y);
        if (button) button.click();
        else clickInputs({ x, y }).forEach(send);
      }}
      onPush={(x, y) => {
        // The page ends above what stands below it.
        const lowest = surface.current!.clientHeight - 1;
        const place = { x: pointerPosition.value.x, y: Math.min(pointerPosition.value.y, lowest) };
        send({ kind: "mouse", type: "mouseWheel", ...place, deltaX: x * 4, deltaY: y * 4, modifiers: 0 });
      }}
    />
  );
}

function buttonAt(frame: HTMLElement, x: number, y: number): HTMLButtonElement | null {
  const { left, top, width } = frame.getBoundingClientRect();
  const zoom = width / frame.clientWidth;
  return document.elementFromPoint(left + x * zoom, top + y * zoom)?.closest("button") ?? null;
}

function sizeOf(area: HTMLElement): ViewSize {
  const isTouch = matchMedia("(pointer: coarse)").matches && !find("appStateController").isTv;
  const scale = Math.min(largestScale, displayScale());
  return { width: area.clientWidth, height: area.clientHeight, scale, isTouch };
}

function show(image: HTMLImageElement, jpeg: string, seen: () => void): void {
  image.onload = seen;
  image.onerror = seen;
  image.src = `data:image/jpeg;base64,${jpeg}`;
}
