import { useEffect, useState } from "preact/hooks";
import { usePage } from "../../navigation/page_stack.tsx";
import { find } from "../../services/registry.ts";
import { EmptyState, PillButton, pick, WebsiteIcon } from "../../ui_kit/index.ts";
import { browserFaultTexts } from "./browser_fault_texts.ts";
import { WebViewTab } from "./web_view_tab.ts";
import { WebViewTabView } from "./web_view_tab_view.tsx";
import "./web_view_page.css";

/** One web page and nothing around it. */
export function WebViewPage() {
  const page = usePage();
  const [tab] = useState(() => openTab(page.arguments));

  useEffect(
    () => () => {
      void find("engineActionService").restoreOrientation();
      find("adsManager").showPlacement("backPlayervideo");
    },
    [],
  );
  return <main class="web-view-page">{tab ? <WebViewTabView tab={tab} /> : <UnusableTab />}</main>;
}

/** Null for a description that can't be used. */
export function openTab(map: unknown): WebViewTab | null {
  try {
    return new WebViewTab(map);
  } catch {
    return null;
  }
}

export function UnusableTab() {
  const page = usePage();
  return (
    <EmptyState icon={WebsiteIcon} title={browserFaultTexts("invalid").title}>
      <PillButton autofocus label={pick("Atrás", "Back")} onTap={() => page.close()} />
    </EmptyState>
  );
}
