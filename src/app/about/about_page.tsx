/*
 * Puts together the application's card and the sections for licences, contact, legal texts and
 * other apps, leaving out those with nothing to show. The content is parsed from the engine's
 * configuration at each render, while the version is loaded once after the first one. When the
 * version arrives, its package name goes into the parsing too and takes this application out of
 * the list of apps.
 */
import { useEffect, useState } from "preact/hooks";
import { engineConfiguration } from "../../content_engine/startup/engine_configuration.ts";
import { find, findOrNull } from "../../services/registry.ts";
import { appName } from "../../shared/app_name.ts";
import { appStrings, DocumentIcon, pick, SettingsSection, showToast } from "../../ui_kit/index.ts";
import { NarrowPage } from "../narrow_page.tsx";
import type { AppVersionInfo } from "../update/app_version.ts";
import { type AboutLink, parseAboutConfig } from "./about_config.ts";
import { AboutLinkTile } from "./about_link_tile.tsx";
import { AboutTile } from "./about_tile.tsx";
import { LicencePage } from "./licence_page.tsx";
import { MoreAppsCard } from "./more_apps_card.tsx";
import { versionLine } from "./version_line.ts";
import "./about_page.css";

interface AboutPageProps {
  readonly versionLoader: () => Promise<AppVersionInfo>;
  /** Answers whether the address was opened. */
  readonly linkOpener: (address: string) => Promise<boolean>;
  /** Default: as the whole application. */
  readonly tvMode?: boolean;
}

export function AboutPage({ versionLoader, linkOpener, tvMode }: AboutPageProps) {
  // A given `tvMode` wins even when it is false. Without it the registered controller decides, and
  // without a controller the page isn't in TV mode.
  const isTv = tvMode ?? findOrNull("appStateController")?.isTv ?? false;
  const [version, setVersion] = useState<AppVersionInfo | null>(null);
  useEffect(() => {
    // After a failure `version` stays null: the page still works, but no app is left out for
    // having this application's package name.
    versionLoader().then(setVersion, () => {});
  }, []);

  // May still be missing. Parsing then gets a null configuration, which yields no contact links
  // and no apps but leaves the licences on.
  const bundle = engineConfiguration.value;
  const { contactLinks, legalLinks, apps, showsLicences } = parseAboutConfig({
    config: bundle?.config ?? null,
    languageCode: appStrings().languageCode,
    privacyAddress: bundle?.remoteConfig.urlPrivacyPolicy ?? "",
    termsAddress: bundle?.remoteConfig.urlTerms ?? "",
    packageName: version?.packageName ?? null,
  });
  const openAboutLink = async (address: string) => {
    // The opener reports failure by answering false, so the answer has to be awaited and tested
    // for the viewer to hear of it.
    if (!(await linkOpener(address))) showToast(pick("No se pudo abrir el enlace", "Could not open the link"));
  };
  // The element that takes the focus on a TV. The licences tile stands first and asks for the
  // focus itself, so nothing else may do so while it is shown. Otherwise the order follows the
  // sections: with no contact links and two legal ones, the first legal link gets it. The
  // comparisons with `first` are by identity and hold because it comes from the very arrays drawn
  // in the same render.
  const first = showsLicences ? null : (contactLinks[0] ?? legalLinks[0] ?? apps[0]);
  const linkTile = (link: AboutLink) => (
    <AboutLinkTile
      key={link.address}
      link={link}
      isTv={isTv}
      autofocus={isTv && link === first}
      onOpen={openAboutLink}
    />
  );

  return (
    <NarrowPage title={pick("Acerca de", "About")}>
      <AboutAppCard version={version} />
      {showsLicences && (
        <SettingsSection title={pick("Esta app", "This app")}>
          <AboutTile
            icon={DocumentIcon}
            title={pick("Licencias de código abierto", "Open-source licenses")}
            isTv={isTv}
            autofocus={isTv}
            onTap={() => void find("navigator").push(() => <LicencePage version={version} />)}
          />
        </SettingsSection>
      )}
      {contactLinks.length > 0 && (
        <SettingsSection title={pick("Contacto y redes", "Contact and social")}>
          {contactLinks.map(linkTile)}
        </SettingsSection>
      )}
      {legalLinks.length > 0 && <SettingsSection title="Legal">{legalLinks.map(linkTile)}</SettingsSection>}
      {apps.length > 0 && (
        <SettingsSection title={pick("Más apps del desarrollador", "More apps from the developer")}>
          {apps.map((app) => (
            <MoreAppsCard
              key={app.address}
              app={app}
              isTv={isTv}
              autofocus={isTv && app === first}
              onOpen={openAboutLink}
            />
          ))}
        </SettingsSection>
      )}
    </NarrowPage>
  );
}

/**
 * Gets null both while the version is loading and after that failed, so the card can't tell the
 * two apart.
 */
function AboutAppCard({ version }: { readonly version: AppVersionInfo | null }) {
  return (
    <div class="about-app-card">
      <img class="about-app-card__logo" src="/assets/images/logo_v2.png" width={72} height={72} alt="" />
      <p class="about-app-card__name">{appName}</p>
      <p class="about-app-card__version">{versionLine(version)}</p>
    </div>
  );
}
