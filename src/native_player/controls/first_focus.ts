import { useEffect, useRef } from "preact/hooks";
import { usePlayer } from "./player_context.ts";

/** For a button that most viewers want when it appears: one press of the remote control is enough. */
export function useFirstFocus() {
  const { bars } = usePlayer();
  const button = useRef<HTMLButtonElement>(null);
  useEffect(() => {
    if (bars.panel.peek() === null) button.current!.focus({ preventScroll: true });
  }, []);
  return button;
}
