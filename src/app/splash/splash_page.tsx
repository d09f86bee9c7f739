/*
 * Begins the content engine's start once the splash page is mounted and shows its progress or,
 * after a failure, an offline notice with a retry button. Whatever made the start fail, the notice
 * is the same.
 */
import { useEffect, useState } from "preact/hooks";
import { pick, RetryButton, WifiOffIcon } from "../../ui_kit/index.ts";
import { SplashController } from "./splash_controller.ts";
import { StartupProgressView } from "./startup_progress_view.tsx";
import "./splash_page.css";

export function SplashPage() {
  // The initializer function keeps one controller for the life of the page. A new one in each
  // render would lose the failed flag and the guard against two starts at once.
  const [controller] = useState(() => new SplashController());
  useEffect(() => void controller.start(), [controller]);
  return (
    <main class="splash-page">
      {controller.startupFailed.value ? (
        <OfflineNotice onRetry={() => void controller.start()} />
      ) : (
        <StartupProgressView />
      )}
    </main>
  );
}

function OfflineNotice({ onRetry }: { onRetry: () => void }) {
  return (
    <div class="offline-notice" role="alert">
      <WifiOffIcon size={35} aria-hidden="true" />
      <p class="offline-notice__title">
        {pick(
          "¡No tienes conexión a internet o es intermitente!",
          "You have no internet connection or it is intermittent!",
        )}
      </p>
      <p class="offline-notice__hint">
        {pick(
          "Si la conexión es intermitente, la aplicación no funciona correctamente.",
          "If the connection is intermittent, the app is not working properly. Check your connection!",
        )}
      </p>
      <RetryButton onTap={onRetry} autofocus />
    </div>
  );
}
