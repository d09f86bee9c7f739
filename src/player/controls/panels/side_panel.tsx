import type { ComponentChildren } from "preact";
import { useLayoutEffect, useRef } from "preact/hooks";
import { BackIcon, CloseIcon, pick } from "../../../ui_kit/index.ts";
import { IconButton } from "../icon_button.tsx";

interface SidePanelProps {
  /** Another one in the same place takes the focus anew. */
  readonly name: string;
  readonly title: string;
  /** Leads to the panel before; null without one. */
  readonly onBack: (() => void) | null;
  readonly onClose: () => void;
  readonly children: ComponentChildren;
}

/** At the side of a wide screen, at the bottom of a narrow one. When it closes, the focus returns to where it was. */
export function SidePanel({ name, title, onBack, onClose, children }: SidePanelProps) {
  const panel = useRef<HTMLElement>(null);
  useLayoutEffect(() => {
    const opener = panel.current!.ownerDocument.activeElement as HTMLElement | null;
    return () => opener?.focus();
  }, []);
  useLayoutEffect(() => {
    const element = panel.current!;
    const first = ["[data-autofocus]", ".panel__body button", "button"]
      .map((place) => element.querySelector<HTMLElement>(place))
      .find(Boolean);
    first?.focus({ preventScroll: true });
    first?.scrollIntoView({ block: "center" });
    element.ownerDocument.documentElement.style.setProperty("--panel-height", `${element.offsetHeight}px`);
  }, [name]);
  return (
    <section ref={panel} class="panel" aria-label={title}>
      <header class="panel__header">
        {onBack && <IconButton icon={BackIcon} size={20} label={pick("Volver", "Back")} press={onBack} />}
        <h2>{title}</h2>
        <IconButton icon={CloseIcon} size={20} label={pick("Cerrar", "Close")} press={onClose} />
      </header>
      <div class="panel__body">{children}</div>
    </section>
  );
}
