import { useSignalEffect } from "@preact/signals";
import { useEffect, useState } from "preact/hooks";
import { usePage } from "../../navigation/page_stack.tsx";
import { find } from "../../services/registry.ts";
import { useExitGuard } from "./exit_guard.ts";
import { leadToNavigationBar } from "./main_navigation_bar.tsx";
import { MainScaffold } from "./main_scaffold.tsx";
import { shellDestinations } from "./shell_destinations.ts";

/** What the page is opened with after a reload. */
interface MainLayoutArguments {
  readonly tab: number;
}

export function MainLayoutPage() {
  const page = usePage();
  useState(() => {
    const tab = (page.arguments as MainLayoutArguments | null)?.tab ?? -1;
    if (shellDestinations[tab]) find("appStateController").changeTab(tab);
  });
  useSignalEffect(() => {
    const kept: MainLayoutArguments = { tab: find("appStateController").shellTabIndex.value };
    find("navigator").keepArguments(page.key, kept);
  });
  useExitGuard(() => !leadToNavigationBar() && find("mainLayoutController").handleBack());
  useEffect(() => find("mainLayoutController").ready(), []);
  return <MainScaffold />;
}
