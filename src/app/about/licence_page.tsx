/*
 * Lists the licences of the contained software and opens the text of a chosen one on a page of its
 * own. The texts arrive together with the list, so the second page gets the whole licence object
 * and loads nothing.
 */
import { useEffect, useState } from "preact/hooks";
import { type Licence, platform } from "../../platform/index.ts";
import { find } from "../../services/registry.ts";
import { appName } from "../../shared/app_name.ts";
import { ProgressRing, pick } from "../../ui_kit/index.ts";
import { NarrowPage } from "../narrow_page.tsx";
import type { AppVersionInfo } from "../update/app_version.ts";
import "./licence_page.css";
import { reflowed } from "./reflowed.ts";
import { versionLine } from "./version_line.ts";

/** The software that the application contains. */
export function LicencePage({ version }: { readonly version: AppVersionInfo | null }) {
  // One value holds all the phases: null while waiting, "failed", or the list. So the ring, the
  // error and the list can't appear together.
  const [licences, setLicences] = useState<readonly Licence[] | "failed" | null>(null);
  useEffect(() => {
    // Runs once for each mounting, so after a failure the message stays until the page is opened
    // again.
    platform()
      .package.licences()
      .then(setLicences, () => setLicences("failed"));
  }, []);
  // The filter drops an empty version line, which would otherwise leave a separator at the end.
  // "Radio" and "1.2" give "Radio · 1.2"; without a version line only "Radio" remains.
  const subtitle = [appName, versionLine(version)].filter(Boolean).join(" · ");
  return (
    <NarrowPage title={pick("Licencias", "Licenses")} subtitle={subtitle}>
      {licences === null && (
        <div class="licence-page__wait">
          <ProgressRing />
        </div>
      )}
      {licences === "failed" && (
        <p class="licence-page__wait">
          {pick("No se pudieron cargar las licencias", "The licenses could not be loaded")}
        </p>
      )}
      {Array.isArray(licences) && <LicenceList licences={licences} />}
    </NarrowPage>
  );
}

/**
 * Name and version together make the key of an entry, so two versions of one package can stand
 * side by side, but the same pair must not occur twice.
 */
function LicenceList({ licences }: { readonly licences: readonly Licence[] }) {
  return (
    <ul class="licence-page__list">
      {licences.map((licence) => (
        <li key={`${licence.name} ${licence.version}`}>
          <button
            type="button"
            class="licence-page__entry"
            onClick={() => void find("navigator").push(() => <LicenceTextPage licence={licence} />)}
          >
            <span class="licence-page__name">{licence.name}</span>
            <span class="licence-page__kind">{[licence.version, licence.licence].filter(Boolean).join(" · ")}</span>
          </button>
        </li>
      ))}
    </ul>
  );
}

/**
 * When no text is left after reflowing, the `licence` value fills the page instead, so it appears
 * both as subtitle and as body. The `pre` element keeps the line breaks that remain in the text.
 */
function LicenceTextPage({ licence: { name, licence, text } }: { readonly licence: Licence }) {
  return (
    <NarrowPage title={name} subtitle={licence}>
      {/* biome-ignore lint/a11y/noNoninteractiveTabindex: with the focus on it, arrow keys scroll the text */}
      <pre class="licence-page__text" tabIndex={0} data-autofocus>
        {reflowed(text) || licence}
      </pre>
    </NarrowPage>
  );
}
