import { useEffect, useState } from "preact/hooks";
import { displaySize } from "../../ui_kit/index.ts";

/** "bar": navigation at the bottom; the rails stand at the side, the wide one with text beside its icons. */
export type LayoutForm = "bar" | "rail" | "wide-rail";

export function layoutFormFor(width: number): LayoutForm {
  if (width >= 1100) return "wide-rail";
  return width >= 720 ? "rail" : "bar";
}

/** Follows the window, which the layout fills. */
export function useLayoutForm(): LayoutForm {
  const [form, setForm] = useState(() => layoutFormFor(displaySize().width));
  useEffect(() => {
    const resized = () => setForm(layoutFormFor(displaySize().width));
    window.addEventListener("resize", resized);
    return () => window.removeEventListener("resize", resized);
  }, []);
  return form;
}
