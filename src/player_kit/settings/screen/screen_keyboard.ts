import { type ReadonlySignal, signal } from "@preact/signals";

/** How much of the page a screen keyboard covers. */
export function followScreenKeyboard(): {
  readonly height: ReadonlySignal<number>;
  /** On a screen that lies there is room for the field alone. */
  readonly leavesLittle: ReadonlySignal<boolean>;
  stop(): void;
} {
  const height = signal(0);
  const leavesLittle = signal(false);
  const look = () => {
    const covered = innerHeight - visualViewport!.height * visualViewport!.scale;
    // Less is a bar of the browser
    height.value = covered > 100 ? covered : 0;
    leavesLittle.value = height.value > 0 && innerWidth > innerHeight;
  };
  visualViewport?.addEventListener("resize", look);
  return { height, leavesLittle, stop: () => visualViewport?.removeEventListener("resize", look) };
}
