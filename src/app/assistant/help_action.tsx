/*
 * Draws the button under a help answer that takes the user to the place it speaks of. A topic
 * carries only the name of its action; the table here turns that name into a label and a step on
 * the phone layout, which is looked up in the service registry.
 */
import { usePage } from "../../navigation/page_stack.tsx";
import { findOrNull } from "../../services/registry.ts";
import { PillButton, pick } from "../../ui_kit/index.ts";
import { startGuidedTour } from "../tour/guided_tour.tsx";
import type { HelpActionName } from "../tour/help_topics.ts";

/** What answers need of the layout for phones. */
interface Layout {
  openSitePicker(): Promise<unknown>;
  openSearchScope(): Promise<unknown>;
  /**
   * The actions below count on favorites at 1, the library at 2 and the settings at 3.
   */
  goToTab(index: number): void;
}

interface Action {
  readonly label: () => string;
  readonly run: (layout: Layout) => void;
}

/**
 * The Record type demands an entry for every HelpActionName, so a new name doesn't compile without
 * one. Labels are functions, so pick runs when a button is drawn and not when the module loads.
 */
const actions: Readonly<Record<HelpActionName, Action>> = {
  providerPicker: {
    label: () => pick("Elegir un sitio", "Choose a site"),
    run: (layout) => requestAnimationFrame(() => void layout.openSitePicker()),
  },
  search: { label: () => pick("Buscar", "Search"), run: (layout) => void layout.openSearchScope() },
  favoritesTab: { label: () => pick("Ir a favoritos", "Go to favorites"), run: (layout) => layout.goToTab(1) },
  libraryTab: { label: () => pick("Ir a la biblioteca", "Go to the library"), run: (layout) => layout.goToTab(2) },
  settingsTab: { label: () => pick("Ir a la configuración", "Go to the settings"), run: (layout) => layout.goToTab(3) },
  replayTour: {
    label: () => pick("Empezar el recorrido", "Start the tour"),
    run: () => requestAnimationFrame(startGuidedTour),
  },
};

/** Leads from an answer to what it is about. There is nothing to lead to without the layout for phones. */
export function HelpAction({ name }: { readonly name: HelpActionName }) {
  const assistant = usePage();
  const layout = findOrNull("mainLayoutController");
  if (!layout) return null;
  const { label, run } = actions[name];
  return (
    <PillButton
      small
      viewKey={`help-${name}`}
      label={label()}
      onTap={() => {
        // The assistant is told to close before the action runs. The site picker and the tour wait
        // for an animation frame besides.
        assistant.close();
        run(layout);
      }}
    />
  );
}
