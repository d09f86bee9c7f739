/*
 * Shows a streamed page in a dialog and turns the way it ends into a promise. The content closes
 * the dialog with a page, with an error or with nothing; showPageDialog waits for that outcome and
 * then returns the page, throws the error or gives null.
 */
import { useSignal } from "@preact/signals";
import { PlatformError } from "../../platform/index.ts";
import { find } from "../../services/registry.ts";
import type { LoadedPage, WebPageRequest } from "../../shared/browser_service.ts";
import { type OverlayHandle, PillButton, ProgressLine, pick, showDialog } from "../../ui_kit/index.ts";
import { StreamedPage } from "./streamed_page.tsx";
import "./page_dialog.css";

interface PageDialogOptions {
  readonly request: WebPageRequest;
  readonly script: string | null;
  readonly title: string;
}

/**
 * A failure travels as a value, because the dialog can only be closed with a result.
 */
type Outcome = LoadedPage | PlatformError;

/** Ends with the page once its script has given something, and with null when the user closes it. */
export async function showPageDialog(options: PageDialogOptions): Promise<LoadedPage | null> {
  const dialog = showDialog<Outcome>({
    title: options.title,
    maxWidth: 1100,
    dismissible: false,
    // The content needs the handle to end the dialog; what it passes to close arrives in
    // dialog.result.
    content: (handle) => <DialogPage {...options} dialog={handle} />,
  });
  const outcome = await dialog.result;
  // Thrown only here, so that the caller's catch receives the fault's code and can recognise a
  // missing browser.
  if (outcome instanceof PlatformError) throw outcome;
  return outcome;
}

function DialogPage({
  request,
  script,
  title,
  dialog,
}: PageDialogOptions & { readonly dialog: OverlayHandle<Outcome> }) {
  // Starts at 0, so the progress line shows from the beginning and goes once the value reaches 1.
  const progress = useSignal(0);
  return (
    <div class="page-dialog">
      <StreamedPage
        request={request}
        script={script}
        label={title}
        hasRemote={find("appStateController").isTv}
        onEvent={(event) => {
          if (event.kind === "progress") progress.value = event.value;
          if (event.kind === "found") dialog.close(event.page);
          if (event.kind === "failed") dialog.close(new PlatformError(event.code, event.message));
        }}
      >
        <footer class="page-dialog__footer">
          <div class="page-dialog__progress">{progress.value < 1 && <ProgressLine value={progress.value} />}</div>
          <PillButton label={pick("Cerrar", "Close")} onTap={() => dialog.close()} />
        </footer>
      </StreamedPage>
    </div>
  );
}
