import { PageAppBar, PageScaffold } from "../../ui_kit/index.ts";
import { TorrentDownloads } from "./torrent_downloads.tsx";

/** The queue of torrents as a page of its own. */
export function TorrentDownloadsPage() {
  return (
    <PageScaffold appBar={<PageAppBar title="Torrents" />}>
      <TorrentDownloads showAddButton offersCast={false} />
    </PageScaffold>
  );
}
