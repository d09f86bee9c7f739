import { useEffect, useLayoutEffect, useRef } from "preact/hooks";
import { PillButton } from "../controls/pill_button.tsx";
import { ProgressRing } from "../controls/progress.tsx";
import { leadFocusInto } from "../focus/first_focus.ts";
import { keepFocusInside } from "../focus/focus_scopes.ts";
import { CloseIcon } from "../icons.ts";
import { px } from "../pixels.ts";
import { pick } from "../texts/app_localizations.ts";
import { addSnackBarHost, currentSnackBar, currentToast } from "./messages.ts";
import { type Overlay, overlays } from "./overlay_stack.ts";
import { TooltipView } from "./tooltip.tsx";
import { setOverlayHost } from "./top_layer.ts";
import "./overlay_host.css";

/** So many characters take the whole width. */
const longText = 90;

/** Shows every dialog, sheet, snack bar and toast. Placed once, after the pages. */
export function OverlayHost() {
  useEffect(addSnackBarHost, []);
  return (
    <div ref={setOverlayHost} class="overlay-host">
      {overlays.shown.value.map((overlay) => (
        <OverlayLayer key={overlay.id} overlay={overlay} />
      ))}
      <SnackBarView />
      <ToastView />
      <TooltipView />
    </div>
  );
}

function OverlayLayer({ overlay }: { overlay: Overlay }) {
  const layer = useRef<HTMLDivElement>(null);
  const isClosing = overlay.isClosing.value;
  useLayoutEffect(() => {
    if (isClosing) return;
    const panel = layer.current!.querySelector<HTMLElement>(".overlay__place > *")!;
    const release = keepFocusInside(panel);
    // Lists draw their rows a moment later
    const stopSeeking = document.activeElement === panel ? leadFocusInto(panel, panel) : null;
    return () => {
      stopSeeking?.();
      release();
    };
  }, [isClosing]);
  return (
    <div
      ref={layer}
      class={`overlay overlay--${overlay.kind} ${isClosing ? "overlay--closing" : ""}`}
      // Arrow keys would lead back into it
      inert={isClosing}
    >
      {/* biome-ignore lint/a11y/noStaticElementInteractions: the back key does the same for keyboards */}
      {/* biome-ignore lint/a11y/useKeyWithClickEvents: as above */}
      <div
        class="overlay__barrier"
        style={{ background: overlay.barrierColor ?? undefined }}
        onClick={() => overlay.dismissible && overlay.close()}
      />
      <div class="overlay__place">
        <OverlayContent overlay={overlay} />
      </div>
    </div>
  );
}

/** A view of its own, so that signals read by the content redraw the content alone. */
function OverlayContent({ overlay }: { overlay: Overlay }) {
  return <>{overlay.view()}</>;
}

function SnackBarView() {
  const shown = currentSnackBar.value;
  if (!shown) return null;
  const { text, title, icon: IconView, spinner, action, keep, bottomInset = 0 } = shown.options;
  const staysForUser = keep && !spinner;
  // It would lie over what is to be pressed, and is there again afterwards
  if (staysForUser && overlays.isAnyOpen.value) return null;
  const isLong = text.length > longText;
  return (
    <div
      class="snack-bar"
      key={shown.id}
      role="status"
      data-long={isLong || undefined}
      style={{ marginBottom: px(bottomInset) }}
    >
      {spinner ? <ProgressRing size={22} /> : IconView && <IconView size={22} aria-hidden="true" />}
      <div class="snack-bar__text">
        {title && <strong>{title}</strong>}
        <span>{text}</span>
      </div>
      {action && (
        <PillButton
          small
          look="plain"
          label={action.label}
          onTap={() => {
            shown.close();
            action.run();
          }}
        />
      )}
      {staysForUser && (
        <PillButton
          class="snack-bar__close"
          small
          look="plain"
          icon={CloseIcon}
          name={pick("Cerrar", "Close")}
          onTap={() => shown.close()}
        />
      )}
    </div>
  );
}

function ToastView() {
  const shown = currentToast.value;
  return (
    <div class="toast-place" role="status">
      {shown && (
        <div class="toast" key={shown.id}>
          {shown.text}
        </div>
      )}
    </div>
  );
}
