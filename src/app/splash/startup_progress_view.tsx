/*
 * Draws the loading status held in one shared signal: a bar, a line of text and, when the status
 * asks for it, a button that wakes the waiting start instead of beginning another. Progress counts
 * up to 100, so 40 fills the bar to 0.4.
 */
import { loadingStatus } from "../../content_engine/startup/loading_status.ts";
import { find } from "../../services/registry.ts";
import { appName } from "../../shared/app_name.ts";
import { ProgressLine, RetryButton } from "../../ui_kit/index.ts";
import "./startup_progress_view.css";

/** How far the start has come, and a button when it waits for the viewer. */
export function StartupProgressView() {
  const { progress, text, retry } = loadingStatus.value;
  return (
    <div class="startup-progress">
      <img class="startup-progress__logo" src="/assets/images/logo_v2.png" width={88} height={88} alt="" />
      <h1 class="startup-progress__name">{appName}</h1>
      <ProgressLine value={progress / 100} label={text || appName} />
      <p class="startup-progress__text" role="status">
        {text}
      </p>
      {retry && <RetryButton look="filled" autofocus onTap={() => find("contentEngineStartup").wakeStartupRetry()} />}
    </div>
  );
}
