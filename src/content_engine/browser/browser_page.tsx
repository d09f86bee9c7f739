import { useState } from "preact/hooks";
import { usePage } from "../../navigation/page_stack.tsx";
import { find } from "../../services/registry.ts";
import {
  CloseIcon,
  EmptyState,
  PageAppBar,
  PageScaffold,
  PillButton,
  ProgressLine,
  pick,
  WebsiteIcon,
} from "../../ui_kit/index.ts";
import { browserFaultTexts } from "./browser_fault_texts.ts";
import { WebViewTab } from "./web_view_tab.ts";
import { WebViewTabView } from "./web_view_tab_view.tsx";
import "./browser_page.css";

/** One web page, below a bar that leads out. Takes the description that the engine or an option gives. */
export function BrowserPage({ map }: { readonly map: unknown }) {
  const page = usePage();
  const { webFullscreen, isTv } = find("appStateController");
  const [tab] = useState(() => openTab(map));
  // The arrow keys of a remote control belong to the page; it has a key of its own that leads out.
  const hasBar = !isTv && !webFullscreen.value;
  const closeButton = (
    <PillButton look="plain" icon={CloseIcon} name={pick("Cerrar", "Close")} onTap={() => page.close()} />
  );
  return (
    <PageScaffold appBar={hasBar && <PageAppBar leading={closeButton} />}>
      {tab ? <WebViewTabView tab={tab} /> : <UnusableTab />}
      {tab && tab.progress.value < 1 && (
        <div class="browser-page__progress">
          <ProgressLine value={tab.progress.value} />
        </div>
      )}
    </PageScaffold>
  );
}

/** Null for a description that can't be used. */
function openTab(map: unknown): WebViewTab | null {
  try {
    return new WebViewTab(map);
  } catch {
    return null;
  }
}

function UnusableTab() {
  const page = usePage();
  return (
    <EmptyState icon={WebsiteIcon} title={browserFaultTexts("invalid").title}>
      <PillButton autofocus label={pick("Atrás", "Back")} onTap={() => page.close()} />
    </EmptyState>
  );
}
