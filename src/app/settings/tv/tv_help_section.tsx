/*
 * Offers help and the about page as two tiles, each in a row of its own, so that up and down move
 * between them. Both pages are pushed on the app's navigator.
 */
import { find } from "../../../services/registry.ts";
import { HelpIcon, InfoIcon, pick } from "../../../ui_kit/index.ts";
import { AboutPage } from "../../about/about_page.tsx";
import { TvHelpPage } from "../../assistant/tv_help_page.tsx";
import { openUriExternally } from "../../open_externally.ts";
import { loadAppVersionInfo } from "../../update/app_version.ts";
import { TvSection, TvTileRow } from "./tv_group.tsx";
import { TvTile, TvTileContent } from "./tv_tile.tsx";

export function TvHelpSection() {
  const navigator = find("navigator");
  // Wrapped in a component because the page needs props. It gets the same loader and link opener
  // as in the other settings, plus tvMode.
  const openAbout = () =>
    void navigator.push(() => <AboutPage versionLoader={loadAppVersionInfo} linkOpener={openUriExternally} tvMode />);
  return (
    <TvSection title={pick("Ayuda", "Help")}>
      <TvTileRow>
        <TvTile width={300} height={55} zoom={1.04} onTap={() => void navigator.push(TvHelpPage)}>
          <TvTileContent icon={HelpIcon} text={pick("Ayuda", "Help")} />
        </TvTile>
      </TvTileRow>
      <TvTileRow>
        <TvTile width={300} height={55} zoom={1.04} onTap={openAbout}>
          <TvTileContent icon={InfoIcon} text={pick("Acerca de", "About")} />
        </TvTile>
      </TvTileRow>
    </TvSection>
  );
}
