import { EmptyState, PageAppBar, PageScaffold, pick, VideoLibraryIcon } from "../../ui_kit/index.ts";

/** Downloads and the media on this device. */
export function DownloadsPage() {
  return (
    <PageScaffold appBar={<PageAppBar title={pick("Biblioteca", "Library")} automaticBack={false} />}>
      <EmptyState
        icon={VideoLibraryIcon}
        title={pick("Todavía no hay nada aquí", "Nothing here yet")}
        text={pick(
          "Tus descargas y tus propios vídeos tendrán su lugar en esta biblioteca.",
          "Your downloads and your own videos will have their place in this library.",
        )}
      />
    </PageScaffold>
  );
}
