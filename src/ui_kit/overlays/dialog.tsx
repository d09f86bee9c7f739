import type { ComponentChildren } from "preact";
import { PillButton } from "../controls/pill_button.tsx";
import { CloseIcon, type Icon } from "../icons.ts";
import { px } from "../pixels.ts";
import { pick } from "../texts/app_localizations.ts";
import { type OverlayHandle, openOverlay } from "./overlay_stack.ts";
import "./dialog.css";

export interface DialogOptions<T> {
  readonly icon?: Icon;
  readonly title?: string | (() => string);
  /** The accessible name, when there is no title. */
  readonly label?: string;
  readonly content?: (dialog: OverlayHandle<T>) => ComponentChildren;
  readonly actions?: (dialog: OverlayHandle<T>) => ComponentChildren;
  /** Whether a tap outside closes it; yes by default. */
  readonly dismissible?: boolean;
  /** At the end of the title; a remote control has a key for it. */
  readonly hasCloseButton?: boolean;
  readonly maxWidth?: number;
  readonly barrierColor?: string;
  /** Custom properties in place of those of the theme. */
  readonly colors?: Readonly<Record<`--${string}`, string>>;
  /** For a look of its own. */
  readonly class?: string;
}

/** Needs no view around it. `content` and `actions` are drawn anew when a signal that they read changes. */
export function showDialog<T = void>(options: DialogOptions<T>): OverlayHandle<T> {
  const { dismissible, barrierColor } = options;
  return openOverlay<T>({
    kind: "dialog",
    dismissible,
    barrierColor,
    view: (handle) => (
      <DialogView options={options as DialogOptions<unknown>} handle={handle as OverlayHandle<unknown>} />
    ),
  });
}

function DialogView({ options, handle }: { options: DialogOptions<unknown>; handle: OverlayHandle<unknown> }) {
  const { icon: IconView, maxWidth = 420 } = options;
  const title = typeof options.title === "function" ? options.title() : options.title;
  const actions = options.actions?.(handle);
  return (
    <div
      class={`dialog ${options.class ?? ""}`}
      role="dialog"
      aria-modal="true"
      aria-label={title ?? options.label}
      tabIndex={-1}
      style={{ maxWidth: px(maxWidth), ...options.colors }}
    >
      {(IconView || title) && (
        <header class="dialog__header">
          {IconView && <IconView class="dialog__icon" size={28} aria-hidden="true" />}
          {title && <h2 class="dialog__title">{title}</h2>}
          {options.hasCloseButton && (
            <PillButton
              class="dialog__close"
              look="plain"
              icon={CloseIcon}
              name={pick("Cerrar", "Close")}
              onTap={() => handle.close()}
            />
          )}
        </header>
      )}
      {options.content && <div class="dialog__content">{options.content(handle)}</div>}
      {actions && (
        <footer class="dialog__actions" data-focus-group="nearest">
          {actions}
        </footer>
      )}
    </div>
  );
}
