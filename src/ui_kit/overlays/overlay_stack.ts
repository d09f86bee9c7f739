import { computed, type ReadonlySignal, signal } from "@preact/signals";
import type { ComponentChildren } from "preact";

export type OverlayKind = "dialog" | "sheet" | "menu";

/** Closes exactly this dialog or sheet, and does nothing once it is gone. */
export interface OverlayHandle<T> {
  close(result?: T | null): void;
  /** Null when it was closed without a result. */
  readonly result: Promise<T | null>;
  readonly isOpen: boolean;
}

export interface Overlay {
  readonly id: number;
  readonly kind: OverlayKind;
  readonly view: () => ComponentChildren;
  /** Whether a tap outside closes it. */
  readonly dismissible: boolean;
  readonly barrierColor: string | null;
  readonly isClosing: ReadonlySignal<boolean>;
  close(): void;
}

const leaveMs = 200;

const stack = signal<readonly Overlay[]>([]);
const open = computed(() => stack.value.filter(({ isClosing }) => !isClosing.value));
let lastId = 0;

/** The open dialogs and sheets, for the back key and for whoever asks before showing something. */
export const overlays = {
  /** The lowest first; those on their way out included. */
  shown: stack as ReadonlySignal<readonly Overlay[]>,
  isAnyOpen: computed(() => open.value.length > 0),
  isOpen: (kind: OverlayKind) => open.value.some((overlay) => overlay.kind === kind),
  /** False when none was open. */
  closeTop(): boolean {
    const top = open.value.at(-1);
    top?.close();
    return top !== undefined;
  },
  closeAll(): void {
    for (const overlay of open.value.toReversed()) overlay.close();
  },
};

interface OverlayRequest<T> {
  readonly kind: OverlayKind;
  readonly view: (handle: OverlayHandle<T>) => ComponentChildren;
  readonly dismissible?: boolean;
  readonly barrierColor?: string;
}

export function openOverlay<T>(request: OverlayRequest<T>): OverlayHandle<T> {
  const isClosing = signal(false);
  const { promise, resolve } = Promise.withResolvers<T | null>();
  const handle: OverlayHandle<T> = {
    result: promise,
    get isOpen() {
      return !isClosing.value;
    },
    close(result = null) {
      if (isClosing.value) return;
      isClosing.value = true;
      resolve(result);
      setTimeout(() => {
        stack.value = stack.value.filter((other) => other !== overlay);
      }, leaveMs);
    },
  };
  const overlay: Overlay = {
    id: ++lastId,
    kind: request.kind,
    view: () => request.view(handle),
    dismissible: request.dismissible ?? true,
    barrierColor: request.barrierColor ?? null,
    isClosing,
    close: () => handle.close(),
  };
  stack.value = [...stack.value, overlay];
  return handle;
}
