/*
 * Shows a short text in a snack bar, raised above any cast bars.
 */
import { findOrNull } from "../../services/registry.ts";
import { showSnackBar } from "../../ui_kit/index.ts";

export function showActionMessage(text: string): void {
  showSnackBar({ text, bottomInset: findOrNull("castSessionController")?.castBarsBottomInset() ?? 0 });
}
