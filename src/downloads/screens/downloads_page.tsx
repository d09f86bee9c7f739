/*
 * Lays out the downloads page as tabs under one app bar: the library, the web downloads and, where
 * a torrents view is given, the torrents. The bar's subtitle and buttons follow the tab that
 * shows, and the web ones read the records of the download service from the registry. The chosen
 * tab lives in the shared downloadsTabIndex, which the page keeps in step with its own
 * TabController in both directions, so that other code can switch tabs by writing it.
 */
import type { FunctionComponent } from "preact";
import { useEffect, useState } from "preact/hooks";
import { CastAction } from "../../cast_flow/views/cast_action.tsx";
import { findOrNull } from "../../services/registry.ts";
import { formatByteSize } from "../../shared/file_size_text.ts";
import {
  AddIcon,
  PageAppBar,
  PageScaffold,
  PauseIcon,
  PillButton,
  PlayIcon,
  pick,
  StorageIcon,
  TabBar,
  TabController,
  TabView,
} from "../../ui_kit/index.ts";
import { downloadsTabIndex, downloadsTabs } from "../engine/downloads_tab.ts";
import { isActiveDownload } from "../engine/records/media_download_record.ts";
import { deviceFoldersText } from "./library/library_texts.ts";
import { mediaLibraryState } from "./library/media_library_state.ts";
import { MediaLibraryView } from "./library/media_library_view.tsx";
import { openContentFromDownloads } from "./open_content.ts";
import { WebDownloadsList } from "./web/web_downloads_list.tsx";

interface DownloadsPageProps {
  /** Null where torrents can't be downloaded. */
  readonly torrentsTab?: FunctionComponent | null;
}

/** Everything that is kept for a time without a network. */
export function DownloadsPage({ torrentsTab: TorrentsTab = null }: DownloadsPageProps) {
  // Built once, so the number of tabs is fixed at the first render: whether `torrentsTab` is given
  // must not change while the page is mounted.
  const [tabs] = useState(() => new TabController(TorrentsTab ? 3 : 2, shownTab(TorrentsTab ? 3 : 2)));
  const [gone] = useState(() => new AbortController());
  useEffect(() => {
    void findOrNull("mediaDownloads")?.restoreDownloads();
    // A write to the shared index moves the tabs, and a change of the tabs is written back.
    const stops = [
      downloadsTabIndex.subscribe(() => tabs.animateTo(shownTab(tabs.length))),
      tabs.onChange(({ index, isChanging }) => {
        // An index written while the tabs still move would run the subscription above and start
        // another animation.
        if (!isChanging.peek()) downloadsTabIndex.value = index.peek();
      }),
    ];
    // The subscriptions end before the controller they use is disposed of; the abort then tells a
    // flow begun by openContent that its page is gone.
    return () => {
      for (const stop of stops) stop();
      tabs.dispose();
      gone.abort();
    };
  }, [tabs, gone]);
  const openContent = () => void openContentFromDownloads(gone.signal);
  const isOnWebTab = tabs.index.value === downloadsTabs.web;
  return (
    <PageScaffold
      appBar={
        <PageAppBar
          automaticBack={false}
          title="Media"
          subtitle={isOnWebTab && <RunningDownloads />}
          actions={
            <>
              <CastAction />
              {tabs.index.value === downloadsTabs.library && <DeviceFoldersButton />}
              {isOnWebTab && <PauseOrResumeAll />}
              <PillButton
                look="plain"
                icon={AddIcon}
                name={pick("Abrir contenido", "Open content")}
                onTap={openContent}
              />
            </>
          }
          tabs={
            <TabBar
              controller={tabs}
              labels={[
                pick("Biblioteca", "Library"),
                pick("Descargas web", "Web downloads"),
                ...(TorrentsTab ? ["Torrents"] : []),
              ]}
            />
          }
        />
      }
    >
      <TabView controller={tabs}>
        {[
          () => <MediaLibraryView />,
          () => <WebDownloadsList onAddDownload={openContent} />,
          ...(TorrentsTab ? [() => <TorrentsTab />] : []),
        ]}
      </TabView>
    </PageScaffold>
  );
}

/**
 * Fits the shared index to the tabs there are: with two tabs an index of 2 becomes min(1, 2) = 1,
 * and a negative one becomes 0.
 */
function shownTab(count: number): number {
  return Math.min(count - 1, Math.max(0, downloadsTabIndex.peek()));
}

function DeviceFoldersButton() {
  const library = mediaLibraryState();
  if (!library.permissionGranted.value) return null;
  return (
    <PillButton
      look="plain"
      icon={StorageIcon}
      name={deviceFoldersText()}
      onTap={() => void library.openDeviceSettings()}
    />
  );
}

function RunningDownloads() {
  const records = findOrNull("mediaDownloads")?.records.value ?? [];
  // Queued records are left out of the count, while the speed is summed over all records.
  const running = records.filter((record) => isActiveDownload(record) && record.state !== "queued");
  const speed = records.reduce((sum, { speedBytes }) => sum + speedBytes, 0);
  return (
    <>
      {running.length} {pick("activas", "active")} · {formatByteSize(speed)}/s
    </>
  );
}

function PauseOrResumeAll() {
  const downloads = findOrNull("mediaDownloads");
  const records = downloads?.records.value ?? [];
  // Resuming is offered only when nothing is active and something is paused or failed; one active
  // record among ten paused ones still gives the pause button, and an empty list gives it
  // disabled.
  const canResume =
    !records.some(isActiveDownload) && records.some(({ state }) => state === "paused" || state === "failed");
  return canResume ? (
    <PillButton
      look="plain"
      icon={PlayIcon}
      name={pick("Reanudar todo", "Resume all")}
      onTap={() => void downloads?.resumeAll()}
    />
  ) : (
    <PillButton
      look="plain"
      icon={PauseIcon}
      name={pick("Pausar todo", "Pause all")}
      disabled={records.length === 0}
      onTap={() => void downloads?.pauseAll()}
    />
  );
}
