import type { ComponentChildren } from "preact";
import "./action_group.css";

/** Holds round buttons that belong together. */
export function ActionGroup({ children }: { readonly children: ComponentChildren }) {
  return <div class="action-group">{children}</div>;
}
