import type { ComponentChildren } from "preact";
import type { Icon } from "../icons.ts";
import "./empty_state.css";

interface EmptyStateProps {
  readonly icon: Icon;
  readonly title: string;
  readonly text?: string;
  /** Below the text, for who misses something. */
  readonly hint?: string | false;
  /** A way on, such as a button. */
  readonly children?: ComponentChildren;
}

/** In the middle of a page or list that has nothing to show. */
export function EmptyState({ icon: IconView, title, text, hint, children }: EmptyStateProps) {
  return (
    <section class="empty-state">
      <span class="empty-state__icon">
        <IconView size={36} strokeWidth={1.6} aria-hidden="true" />
      </span>
      <h2 class="empty-state__title">{title}</h2>
      {text && <p class="empty-state__text">{text}</p>}
      {hint && <p class="empty-state__text">{hint}</p>}
      {children && <div class="empty-state__actions">{children}</div>}
    </section>
  );
}
