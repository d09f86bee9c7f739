import type { ComponentChildren } from "preact";
import { useLayoutEffect, useRef } from "preact/hooks";
import { BackIcon, CloseIcon, pick } from "../../../ui_kit/index.ts";
import { IconButton } from "../icon_button.tsx";

interface SidePanelProps {
  /** Another one in the same place takes the focus anew, or has it where it was when the viewer comes back. */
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
  /** Which control had the focus last, by the panel's name. */
  const places = useRef(new Map<string, number>());
  useLayoutEffect(() => {
    const opener = panel.current!.ownerDocument.activeElement as HTMLElement | null;
    return () => opener?.focus();
  }, []);
  useLayoutEffect(() => {
    const element = panel.current!;
    const { ownerDocument } = element;
    let last: HTMLElement | null = null;
    const note = ({ target }: FocusEvent) => {
      last = target as HTMLElement;
      places.current.set(name, controlsOf(element).indexOf(last));
    };
    element.addEventListener("focusin", note);
    takeFocus(element, controlsOf(element)[places.current.get(name) ?? -1]);
    let isEmpty = controlsOf(element).length === 0;
    // A list may come late, or change while it is open and take the focused line away
    const changes = new MutationObserver(() => {
      const isFilled = isEmpty && controlsOf(element).length > 0;
      isEmpty = controlsOf(element).length === 0;
      const isLost = !last?.isConnected && ownerDocument.activeElement === ownerDocument.body;
      if (isFilled || isLost) takeFocus(element);
    });
    changes.observe(element, { childList: true, subtree: true });
    return () => {
      changes.disconnect();
      element.removeEventListener("focusin", note);
    };
  }, [name]);
  // The picture makes room for it; a window that gets narrow moves it from the side to the bottom
  useLayoutEffect(() => {
    const element = panel.current!;
    const measure = () =>
      element.ownerDocument.documentElement.style.setProperty("--panel-height", `${element.offsetHeight}px`);
    measure();
    const sizes = new ResizeObserver(measure);
    sizes.observe(element, { box: "border-box" });
    return () => sizes.disconnect();
  }, []);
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

const controlsOf = (panel: HTMLElement) => [...panel.querySelectorAll<HTMLElement>(".panel__body button")];

function takeFocus(panel: HTMLElement, wanted?: HTMLElement): void {
  const first =
    wanted ??
    ["[data-autofocus]", ".panel__body button", "button"]
      .map((place) => panel.querySelector<HTMLElement>(place))
      .find(Boolean);
  first?.focus({ preventScroll: true });
  first?.scrollIntoView({ block: "center" });
}
