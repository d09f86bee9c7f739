import { WarningIcon } from "../../../ui_kit/index.ts";
import "./warning_banner.css";

export function WarningBanner({ text }: { readonly text: string }) {
  return (
    <p class="warning-banner" role="alert">
      <WarningIcon size={20} aria-hidden="true" />
      <span>{text}</span>
    </p>
  );
}
