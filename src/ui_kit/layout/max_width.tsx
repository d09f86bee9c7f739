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

export function MaxWidthCenter({ children }: { readonly children: ComponentChildren }) {
  return (
    <div class="max-width-center" style={{ display: "grid", alignItems: "center", height: "100%" }}>
      <MaxWidthBox width={1000}>{children}</MaxWidthBox>
    </div>
  );
}
