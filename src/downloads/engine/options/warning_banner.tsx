/*
 * Shows a warning that screen readers announce, and scrolls it into view when it appears or its
 * text changes.
 */
import { useLayoutEffect, useRef } from "preact/hooks";
import { WarningIcon } from "../../../ui_kit/index.ts";
import "./warning_banner.css";

export function WarningBanner({ text }: { readonly text: string }) {
  // Set by the time the layout effect runs, hence the assertion there.
  const banner = useRef<HTMLParagraphElement>(null);
  // It may lie below what can be seen
  useLayoutEffect(() => banner.current!.scrollIntoView({ block: "nearest" }), [text]);
  return (
    <p ref={banner} class="warning-banner" role="alert">
      <WarningIcon size={20} aria-hidden="true" />
      <span>{text}</span>
    </p>
  );
}
