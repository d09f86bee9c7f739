import type { ComponentChildren } from "preact";
import { useEffect, useRef } from "preact/hooks";
import { focusablesIn, showStandaloneTheme, startArrowKeys } from "../../ui_kit/index.ts";
import "./standalone_screen.css";

interface StandaloneScreenProps {
  readonly icon: ComponentChildren;
  readonly title: string;
  readonly children: ComponentChildren;
  readonly actions?: ComponentChildren;
  /** What came of an action. */
  readonly notice?: string;
}

/** A card in place of the whole application, which may never have started: it brings its own colours and arrow keys. */
export function StandaloneScreen({ icon, title, children, actions, notice }: StandaloneScreenProps) {
  const card = useRef<HTMLElement>(null);
  useEffect(() => {
    showStandaloneTheme();
    focusablesIn(card.current!)[0]?.focus();
    return startArrowKeys();
  }, []);
  return (
    <main class="standalone-screen">
      <section ref={card} class="standalone-screen__card" role="alert">
        {icon}
        <h1>{title}</h1>
        {children}
        {actions && <div class="standalone-screen__actions">{actions}</div>}
        <p class="standalone-screen__notice" role="status">
          {notice}
        </p>
      </section>
    </main>
  );
}
