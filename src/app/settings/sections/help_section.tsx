/*
 * Lists three ways to get help: the assistant, the guided tour and the about page. The first and
 * last are pushed on the app's navigator, while the tour is started by a plain call. The about
 * page gets its version loader and link opener as props, so it is wrapped in a small component,
 * whereas AssistantSheet is pushed as it is.
 */
import { find } from "../../../services/registry.ts";
import { HelpIcon, InfoIcon, pick, SettingsActionRow, SettingsSection, TourIcon } from "../../../ui_kit/index.ts";
import { AboutPage } from "../../about/about_page.tsx";
import { AssistantSheet } from "../../assistant/assistant_sheet.tsx";
import { openUriExternally } from "../../open_externally.ts";
import { startGuidedTour } from "../../tour/guided_tour.tsx";
import { loadAppVersionInfo } from "../../update/app_version.ts";

export function HelpSection() {
  const navigator = find("navigator");
  return (
    <SettingsSection title={pick("Ayuda", "Help")}>
      <SettingsActionRow
        icon={HelpIcon}
        title={pick("Preguntas sobre la app", "Questions about the app")}
        onTap={() => void navigator.push(AssistantSheet)}
      />
      <SettingsActionRow
        icon={TourIcon}
        title={pick("Ver el recorrido de la app", "Take the app tour")}
        onTap={() => startGuidedTour()}
      />
      <SettingsActionRow
        icon={InfoIcon}
        title={pick("Acerca de", "About")}
        onTap={() =>
          void navigator.push(() => <AboutPage versionLoader={loadAppVersionInfo} linkOpener={openUriExternally} />)
        }
      />
    </SettingsSection>
  );
}
