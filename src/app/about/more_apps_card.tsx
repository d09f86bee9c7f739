/*
 * Shows one application of the about page's configuration as a card and hands its address to
 * onOpen. Outside the TV the card is plain and only its pill button opens the store; on the TV the
 * whole card becomes one focusable tile with the same effect.
 */
import { AppImage, AppsIcon, FocusTile, PillButton, pick, ShopIcon } from "../../ui_kit/index.ts";
import type { AboutApp } from "./about_config.ts";
import "./more_apps_card.css";

interface MoreAppsCardProps {
  readonly app: AboutApp;
  readonly isTv: boolean;
  readonly autofocus?: boolean;
  readonly onOpen: (address: string) => void;
}

export function MoreAppsCard({ app, isTv, autofocus, onOpen }: MoreAppsCardProps) {
  const open = () => onOpen(app.address);
  const content = (
    <>
      <AppImage class="more-apps-card__icon" src={app.icon} errorView={<AppsGlyph />} />
      <div class="more-apps-card__text">
        <h3 class="more-apps-card__name">{app.name}</h3>
        {app.description && <p class="more-apps-card__description">{app.description}</p>}
        <PillButton
          small
          icon={ShopIcon}
          label={pick("Ver en Play Store", "View on Play Store")}
          onTap={(event) => {
            // On the TV this button lies inside the tile, which has open as its own tap handler.
            // Stopping the event here keeps one press from reporting the address twice.
            event.stopPropagation();
            open();
          }}
        />
      </div>
    </>
  );
  if (!isTv) return <div class="more-apps-card">{content}</div>;
  return (
    <FocusTile height={148} class="more-apps-card" autofocus={autofocus} skipInside onTap={open}>
      {content}
    </FocusTile>
  );
}

function AppsGlyph() {
  return (
    <span class="more-apps-card__glyph">
      <AppsIcon size={26} aria-hidden="true" />
    </span>
  );
}
