import type { ComponentChildren } from "preact";
import { px } from "../pixels.ts";

/** At the top centre, never wider than the width. */
export function MaxWidthBox({ width, children }: { readonly width: number; readonly children: ComponentChildren }) {
  return (
    <div class="max-width-box" style={{ width: "100%", maxWidth: px(width), marginInline: "auto" }}>
      {children}
    </div>
  );
}
