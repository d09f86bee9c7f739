/*
 * Draws the demo screen: an app bar with theme, dark mode and language controls above one of four
 * parts. The tab controller links the two halves, as TabBar works on it and the body picks its
 * part by the controller's index. The bar's controls act directly on the registry's themeService,
 * which must have been put there before the first drawing; main.tsx does so by awaiting
 * startStandIns. OverlayHost stands beside the page, outside its scaffold.
 */
import { signal } from "@preact/signals";
import { useMemo } from "preact/hooks";
import { find } from "../../services/registry.ts";
import { TabController } from "../controls/tab_controller.ts";
import { TabBar } from "../controls/tabs.tsx";
import { DarkModeIcon, LanguageIcon, MenuIcon } from "../icons.ts";
import {
  DropDown,
  MediaGrid,
  OverlayHost,
  PageAppBar,
  PagePlace,
  PageScaffold,
  PillButton,
  PullToRefresh,
  pick,
  themePresets,
} from "../index.ts";
import { ControlsPart } from "./controls_part.tsx";
import { PicturesPart } from "./pictures_part.tsx";
import { sampleTitles } from "./samples.ts";
import { TitlePart } from "./title_part.tsx";
import "./gallery.css";

/**
 * A tab's index is looked up here, so the order must match the labels given to TabBar below. A new
 * part needs an entry here, a label at the same position and a branch in the body.
 */
const parts = ["controls", "pictures", "grid", "title"] as const;

/** Every control and card in all its states, for those who build screens. */
export function Gallery({ part, isTv }: { readonly part: string; readonly isTv: boolean }) {
  // An unknown name gives -1, which is raised to 0 and so opens "controls", while "grid" opens tab
  // 2. The controller is kept between drawings, so the chosen tab survives them; only another part
  // makes a new one.
  const tabs = useMemo(() => new TabController(parts.length, Math.max(0, parts.indexOf(part as never))), [part]);
  const theme = find("themeService");
  // The name rather than the index goes on from here, both as the id of PagePlace and to choose
  // the body.
  const current = parts[tabs.index.value]!;
  return (
    <>
      <PagePlace id={current}>
        <PageScaffold
          appBar={
            <PageAppBar
              leading={<MenuIcon aria-hidden="true" />}
              title={pick("Controles", "Controls")}
              subtitle="Lumora"
              actions={
                <>
                  <DropDown
                    label={pick("Tema", "Theme")}
                    options={themePresets.map((preset) => ({ value: preset, label: preset.displayName }))}
                    value={theme.currentBrandPreset()}
                    onChange={(preset) => theme.setBrandPreset(preset)}
                  />
                  <PillButton
                    look="plain"
                    icon={DarkModeIcon}
                    name={pick("Tema oscuro", "Dark theme")}
                    onTap={() => theme.setDarkMode(!theme.isDark.value)}
                  />
                  <PillButton
                    look="plain"
                    icon={LanguageIcon}
                    name={pick("Idioma", "Language")}
                    onTap={() => theme.setAppLocale(theme.strings.value.isSpanish ? "en" : "es")}
                  />
                </>
              }
              tabs={
                <TabBar
                  controller={tabs}
                  labels={[
                    pick("Controles", "Controls"),
                    pick("Carátulas", "Pictures"),
                    pick("10.000 títulos", "10,000 titles"),
                    pick("Ficha", "Title page"),
                  ]}
                />
              }
            />
          }
        >
          {current === "controls" && <ControlsPart isTv={isTv} />}
          {current === "pictures" && <PicturesPart />}
          {current === "title" && <TitlePart />}
          {current === "grid" && (
            <PullToRefresh onRefresh={() => new Promise((done) => setTimeout(done, 800))}>
              <MediaGrid items={manyTitles} viewKey="many" label="Títulos" />
            </PullToRefresh>
          )}
        </PageScaffold>
      </PagePlace>
      <OverlayHost />
    </>
  );
}

/**
 * Built once when the module loads, so drawing the gallery again doesn't make 10,000 items anew.
 * Gallery may use it from above because its body runs only after the whole module has been
 * evaluated.
 */
const manyTitles = signal(sampleTitles(10_000));
