/*
 * Connects the main layout with the navigator. On opening, the page's arguments select the tabs;
 * afterwards an effect writes the tabs back into those arguments whenever one changes. Back
 * requests pass through the exit guard.
 */
import { useSignalEffect } from "@preact/signals";
import { useEffect, useState } from "preact/hooks";
import { downloadsTabIndex, downloadsTabs } from "../../downloads/engine/downloads_tab.ts";
import { usePage } from "../../navigation/page_stack.tsx";
import { find } from "../../services/registry.ts";
import { useExitGuard } from "./exit_guard.ts";
import { leadToNavigationBar } from "./main_navigation_bar.tsx";
import { MainScaffold } from "./main_scaffold.tsx";
import { shellDestinations } from "./shell_destinations.ts";

/** What the page is opened with after a reload. */
interface MainLayoutArguments {
  readonly tab: number;
  readonly downloadsTab: number;
}

export function MainLayoutPage() {
  const page = usePage();
  // Runs once, during the first render and before the effect below, which would otherwise
  // overwrite the kept tabs. A missing value becomes -1, which matches no destination.
  useState(() => {
    const { tab = -1, downloadsTab = -1 } = (page.arguments ?? {}) as Partial<MainLayoutArguments>;
    if (shellDestinations[tab]) find("appStateController").changeTab(tab);
    if (Object.values<number>(downloadsTabs).includes(downloadsTab)) downloadsTabIndex.value = downloadsTab;
  });
  useSignalEffect(() => {
    const kept: MainLayoutArguments = {
      tab: find("appStateController").shellTabIndex.value,
      downloadsTab: downloadsTabIndex.value,
    };
    find("navigator").keepArguments(page.key, kept);
  });
  // Moving the focus to the bar uses the request up; the controller is asked when that wasn't
  // possible.
  useExitGuard(() => !leadToNavigationBar() && find("mainLayoutController").handleBack());
  useEffect(() => find("mainLayoutController").ready(), []);
  return <MainScaffold />;
}
