/*
 * Shows the preparation's message with a progress line, which takes a fraction: 45 percent becomes
 * 0.45.
 */
import { ProgressLine } from "../../ui_kit/index.ts";
import type { Preparation } from "./home_controller.ts";
import "./preparation_notice.css";

export function PreparationNotice({ message, percent }: Preparation) {
  return (
    <div class="preparation-notice" role="status">
      <span>{message}</span>
      <ProgressLine value={percent / 100} />
    </div>
  );
}
