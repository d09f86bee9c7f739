/*
 * Lets the user choose a renderer and shows which one is running now. Mounting starts one read of
 * the status, and both the selected option and the note are filled from its result. A new pick is
 * shown at once, then stored as an override, and the toast about reopening the app comes only
 * after the override was accepted.
 */
import { useEffect, useRef, useState } from "preact/hooks";
import { pick, SettingsRadioRow, showToast } from "../../../ui_kit/index.ts";
import {
  choiceFromStatus,
  overrideForChoice,
  type RendererChoice,
  type RendererStatus,
  readRendererStatus,
  rendererChoices,
  setRendererOverride,
} from "../../renderer/renderer_choice.ts";

export function GraphicsEngineTile() {
  const [status, setStatus] = useState<RendererStatus | null>(null);
  const [choice, setChoice] = useState<RendererChoice>("auto");
  // A ref, so that the code after an await sees the present value and not the one of its own
  // render.
  const isShown = useRef(true);

  useEffect(() => {
    void loadRendererStatus();
    return () => void (isShown.current = false);
  }, []);

  async function loadRendererStatus() {
    const loaded = await readRendererStatus();
    setStatus(loaded);
    setChoice(choiceFromStatus(loaded));
  }

  async function onRendererChoiceSelected(next: RendererChoice) {
    // Picking the selected option again stores nothing and shows no toast.
    if (next === choice) return;
    // Shown before the answer is there. `choice` in this closure still holds the earlier value,
    // which is what a refused override puts back.
    setChoice(next);
    const isAccepted = await setRendererOverride(overrideForChoice(next));
    if (!isAccepted) setChoice(choice);
    else if (isShown.current) {
      showToast(pick("Cierra y vuelve a abrir la app para aplicarlo", "Close and reopen the app to apply it"));
    }
  }

  // Undefined until the status has loaded; the row then gets no note.
  const running = status?.renderer;
  return (
    <SettingsRadioRow
      title={pick("Motor gráfico", "Graphics engine")}
      description={pick(
        "Automático elige el que mejor va en este equipo. Si notas tirones, prueba otro. Se aplica al volver a abrir la app.",
        "Automatic picks the one that runs best on this device. If you notice stutter, try another. Applies the next time the app opens.",
      )}
      note={running ? `${pick("Ahora: ", "Now: ")}${rendererLabel(running)}` : undefined}
      options={rendererChoices.map((value) => ({ value, label: rendererLabel(value) }))}
      value={choice}
      onChange={(next) => void onRendererChoiceSelected(next)}
    />
  );
}

function rendererLabel(choice: RendererChoice): string {
  if (choice === "auto") return pick("Automático", "Automatic");
  return choice === "engine1" ? pick("Motor 1", "Engine 1") : pick("Motor 2", "Engine 2");
}
