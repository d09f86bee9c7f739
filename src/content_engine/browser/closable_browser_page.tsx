import { useState } from "preact/hooks";
import { usePage } from "../../navigation/page_stack.tsx";
import { find } from "../../services/registry.ts";
import { CloseIcon, PageAppBar, PageScaffold, PillButton, ProgressLine, pick } from "../../ui_kit/index.ts";
import type { InfoMedia } from "../options/info_media.ts";
import { openTab, UnusableTab } from "./web_view_page.tsx";
import { WebViewTabView } from "./web_view_tab_view.tsx";
import "./closable_browser_page.css";

/** For a source that only plays on its own web page. */
export function ClosableBrowserPage({ option }: { readonly option: InfoMedia }) {
  const page = usePage();
  const [tab] = useState(() => openTab(option.webViewModelArgs));
  const closeButton = (
    <PillButton look="plain" icon={CloseIcon} name={pick("Cerrar", "Close")} onTap={() => page.close()} />
  );
  return (
    <PageScaffold appBar={!find("appStateController").webFullscreen.value && <PageAppBar leading={closeButton} />}>
      {tab ? <WebViewTabView tab={tab} /> : <UnusableTab />}
      {tab && tab.progress.value < 1 && (
        <div class="closable-browser__progress">
          <ProgressLine value={tab.progress.value} />
        </div>
      )}
    </PageScaffold>
  );
}
