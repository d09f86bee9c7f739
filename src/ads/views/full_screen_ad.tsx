/*
 * Shows a creative in a dialog that ends by its close button or by a timer, whichever comes first.
 * The caller gets the dialog's handle and can wait on it for the end.
 */
import { useEffect } from "preact/hooks";
import { platform } from "../../platform/index.ts";
import type { AdCreative } from "../../shared/channels/ads.ts";
import { CloseIcon, type OverlayHandle, PillButton, pick, showDialog } from "../../ui_kit/index.ts";
import { AdBadge } from "./ad_badge.tsx";
import "./full_screen_ad.css";

/** Nobody has to find the way out. */
const longestMs = 20_000;

/** Covers the application until the viewer closes it. */
export function showFullScreenAd(creative: AdCreative): OverlayHandle<void> {
  return showDialog({
    label: pick("Anuncio", "Advertisement"),
    class: "full-screen-ad",
    maxWidth: 10_000,
    dismissible: false,
    // Button and timer share this one callback, so whoever awaits the handle's result needn't tell
    // them apart.
    content: (dialog) => <FullScreenAd creative={creative} onClose={() => dialog.close()} />,
  });
}

function FullScreenAd({ creative, onClose }: { readonly creative: AdCreative; readonly onClose: () => void }) {
  const { title, text, action, address } = creative;
  // The empty dependency list starts the timer once, so rendering again doesn't prolong the ad.
  useEffect(() => {
    const end = setTimeout(onClose, longestMs);
    // An ad closed by its button after 5 s must not get a second close at 20 s.
    return () => clearTimeout(end);
  }, []);
  return (
    <div class="full-screen-ad__content">
      <div class="full-screen-ad__top">
        <AdBadge />
        <PillButton icon={CloseIcon} name={pick("Cerrar el anuncio", "Close the ad")} autofocus onTap={onClose} />
      </div>
      <h2 class="full-screen-ad__title">{title}</h2>
      <p class="full-screen-ad__text">{text}</p>
      {action && address && (
        <PillButton look="outlined" label={action} onTap={() => void platform().sharing.openOutside(address)} />
      )}
    </div>
  );
}
