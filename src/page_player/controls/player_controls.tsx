/*
 * Chooses which controls to draw: custom ones win over any theme, and without a theme it is the
 * material set.
 */
import type { TarvixController } from "../controller/tarvix_controller.ts";
import { CupertinoControls } from "./cupertino_controls.tsx";
import { MaterialControls } from "./material_controls.tsx";
import { PremiumControls } from "./premium_controls.tsx";

const sets = { premium: PremiumControls, material: MaterialControls, cupertino: CupertinoControls };

/** The set that the player's configuration asks for. */
export function PlayerControls({ controller }: { readonly controller: TarvixController }) {
  const { controlsTheme, customControls } = controller.controlsConfiguration;
  if (customControls) return customControls;
  const Controls = sets[controlsTheme ?? "material"];
  // A new textureId changes the key, which mounts the set afresh and so gives it a new state
  // object.
  return <Controls key={controller.state.videoController.value?.textureId} controller={controller} />;
}
