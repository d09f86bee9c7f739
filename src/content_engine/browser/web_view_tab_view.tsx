/*
 * Shows a tab's page in the way its state has decided on: as a frame, as streamed pictures or as a
 * failure screen. Mounting starts the load; the chosen view then reports progress, full screen and
 * failures back to that same state, and its shownAs signal picks what is drawn next. Full screen
 * is read from webFullscreen, while requests to change it go through the state.
 */
import { useEffect } from "preact/hooks";
import { backPriority } from "../../navigation/navigator.ts";
import { usePage } from "../../navigation/page_stack.tsx";
import { platform } from "../../platform/index.ts";
import { find } from "../../services/registry.ts";
import type { BrowserFault } from "../../shared/browser_service.ts";
import {
  EmptyState,
  OpenOutsideIcon,
  overlays,
  PillButton,
  pick,
  RetryButton,
  WebsiteIcon,
} from "../../ui_kit/index.ts";
import { browserFaultTexts } from "./browser_fault_texts.ts";
import { StreamedPage } from "./streamed_page.tsx";
import type { WebViewTab } from "./web_view_tab.ts";
import "./web_view_tab_view.css";

/** Fills its parent with the tab's page. */
export function WebViewTabView({ tab }: { readonly tab: WebViewTab }) {
  const { state } = tab;
  const { webFullscreen } = find("appStateController");

  useEffect(() => {
    void state.load();
    // Says so for frames, and when the user leaves full screen with the browser's own key.
    const changed = () => state.changeFullscreen(document.fullscreenElement !== null);
    document.addEventListener("fullscreenchange", changed);
    const stopBack = find("navigator").onBack({
      name: "webFullscreen",
      priority: backPriority.page,
      handle() {
        // Outside full screen the press is not taken, so going back keeps its usual meaning.
        if (!webFullscreen.value) return false;
        state.changeFullscreen(false);
        return true;
      },
    });
    // Full screen is given up along with the listeners: the flag belongs to the app's state, not
    // to this component, and could otherwise outlast the tab.
    return () => {
      document.removeEventListener("fullscreenchange", changed);
      stopBack();
      state.changeFullscreen(false);
    };
  }, [state]);

  const shownAs = state.shownAs.value;
  // Nothing is drawn before the decision, so no frame starts requesting a page that may end up as
  // pictures.
  if (shownAs.kind === "deciding") return null;
  if (shownAs.kind === "failed") return <FailedPage tab={tab} code={shownAs.code} />;
  return shownAs.kind === "frame" ? <FramedPage tab={tab} /> : <PicturesOfPage tab={tab} />;
}

function FramedPage({ tab }: { readonly tab: WebViewTab }) {
  // A frame tells only that it has loaded, and browsers fire that event for an error page too.
  // Progress therefore goes straight to 1, and no failure is reported from here.
  return (
    <iframe
      class="web-view-tab__frame"
      src={tab.page.request.url}
      title={pick("Página web", "Web page")}
      allow="autoplay; encrypted-media; fullscreen; picture-in-picture"
      sandbox="allow-scripts allow-same-origin allow-forms allow-presentation"
      referrerpolicy="no-referrer"
      onLoad={() => tab.state.progressed(1)}
    />
  );
}

function PicturesOfPage({ tab }: { readonly tab: WebViewTab }) {
  const { webFullscreen, isTv } = find("appStateController");
  const { isFront } = usePage();
  // The remote's keys go to the page only on a TV, while this page is in front and no overlay is
  // open; otherwise a dialog above it would have to share them.
  return (
    <StreamedPage
      request={tab.page.request}
      label={pick("Página web", "Web page")}
      hasRemote={isTv && isFront.value && !overlays.isAnyOpen.value}
      isFullscreen={webFullscreen.value}
      onEvent={(event) => {
        if (event.kind === "progress") tab.state.progressed(event.value);
        if (event.kind === "fullscreen") tab.state.changeFullscreen(event.isOn);
        if (event.kind === "failed") tab.state.failed(event.code);
      }}
    >
      {!webFullscreen.value && (
        <footer class="web-view-tab__notice">
          <span>{pick("Esta página se ve aquí sin sonido.", "This page has no sound here.")}</span>
          <OwnTabButton tab={tab} />
        </footer>
      )}
    </StreamedPage>
  );
}

/**
 * Retrying runs the same load as mounting does, so the state decides anew how to show the page.
 */
function FailedPage({ tab, code }: { readonly tab: WebViewTab; readonly code: BrowserFault }) {
  return (
    <EmptyState icon={WebsiteIcon} {...browserFaultTexts(code)}>
      <RetryButton autofocus onTap={() => void tab.state.load()} />
      <OwnTabButton tab={tab} />
    </EmptyState>
  );
}

/** Not on a TV, where other tabs are out of the remote's reach. */
function OwnTabButton({ tab }: { readonly tab: WebViewTab }) {
  if (find("appStateController").isTv) return null;
  return (
    <PillButton
      look="plain"
      icon={OpenOutsideIcon}
      label={pick("Abrir en otra pestaña", "Open in another tab")}
      onTap={() => void platform().sharing.openOutside(tab.page.request.url)}
    />
  );
}
