import { platform } from "../../../platform/index.ts";
import { pick } from "../../../ui_kit/index.ts";

/** Why nothing comes, while the line is gone; null as long as it is there. */
export function lineText(): string | null {
  if (!platform().line.isAwaited.value) return null;
  return pick(
    "No hay conexión a internet. El video sigue en cuanto vuelva.",
    "There is no internet connection. The video goes on as soon as it is back.",
  );
}
