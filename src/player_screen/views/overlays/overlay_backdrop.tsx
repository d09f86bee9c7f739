import type { ComponentChildren } from "preact";
import { useLayoutEffect, useRef } from "preact/hooks";
import { DarkColors } from "../../../player_kit/controls/dark_colors.tsx";
import { inputMode } from "../../../ui_kit/index.ts";
import "../../../player_kit/controls/look.css";
import "./overlays.css";

/** Covers the page, and the player that may be on it, while there is no film to be seen. */
export function OverlayBackdrop({ children }: { readonly children: ComponentChildren }) {
  const backdrop = useRef<HTMLDivElement>(null);
  useLayoutEffect(() => {
    // Neither keys nor a screen reader reach what is covered
    const film = backdrop.current!.parentElement!.previousElementSibling as HTMLElement | null;
    if (film) film.inert = true;
    if (inputMode.peek() === "keys") {
      backdrop.current!.querySelector<HTMLElement>("[data-autofocus]")?.focus({ preventScroll: true });
    }
    return () => {
      if (!film) return;
      film.inert = false;
      // The keys are the film's again
      const stage = film.closest<HTMLElement>("[tabindex]");
      if (backdrop.current?.contains(document.activeElement)) stage?.focus({ preventScroll: true });
    };
  }, []);
  return (
    <DarkColors>
      <div ref={backdrop} class="overlay-backdrop player-look">
        {children}
      </div>
    </DarkColors>
  );
}

export function OverlayInfoChip({ text }: { readonly text: string }) {
  return <p class="overlay-info-chip">{text}</p>;
}
