import type { ComponentChildren } from "preact";
import { findOrNull } from "../../services/registry.ts";
import { BackButton } from "../controls/back_button.tsx";
import "./page_scaffold.css";

interface PageScaffoldProps {
  readonly appBar?: ComponentChildren;
  readonly children: ComponentChildren;
  /** The body scrolls unless it brings a scrolling view of its own. */
  readonly scrolls?: boolean;
}

export function PageScaffold({ appBar, children, scrolls = false }: PageScaffoldProps) {
  return (
    <div class="page-scaffold">
      {appBar}
      {/* A new page begins with its content, not with the way back. */}
      <main data-autofocus class={scrolls ? "page-scaffold__body page-scaffold__body--scrolls" : "page-scaffold__body"}>
        {children}
      </main>
    </div>
  );
}

interface PageAppBarProps {
  readonly title?: ComponentChildren;
  readonly subtitle?: ComponentChildren;
  /** In place of the back button. */
  readonly leading?: ComponentChildren;
  readonly actions?: ComponentChildren;
  /** A tab bar below the title. */
  readonly tabs?: ComponentChildren;
  /** Whether a page that lies over another gets a back button; yes by default. */
  readonly automaticBack?: boolean;
}

export function PageAppBar({ title, subtitle, leading, actions, tabs, automaticBack = true }: PageAppBarProps) {
  return (
    <header class="page-app-bar">
      {(leading || title || actions || automaticBack) && (
        <div class="page-app-bar__line">
          {leading ?? (automaticBack && <AutomaticBack />)}
          <div class="page-app-bar__titles">
            {typeof title === "string" ? <h1 class="page-app-bar__title">{title}</h1> : title}
            {subtitle && <p class="page-app-bar__subtitle">{subtitle}</p>}
          </div>
          {actions && <div class="page-app-bar__actions">{actions}</div>}
        </div>
      )}
      {tabs}
    </header>
  );
}

function AutomaticBack() {
  const navigator = findOrNull("navigator");
  // Looked up once: a page keeps its button while further pages come and go.
  if (!navigator || navigator.pages.peek().length < 2) return null;
  return <BackButton look="plain" onTap={() => void navigator.requestBack()} />;
}
