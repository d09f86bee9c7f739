import type { CastProtocol } from "../../cast/models/cast_device.ts";
import { CastButton } from "../../cast/views/cast_button.tsx";
import { find, follow } from "../../services/registry.ts";
import { PillButton, pick } from "../../ui_kit/index.ts";

declare module "../../services/registry.ts" {
  interface Services {
    /** The kinds of receivers that the buttons offer. */
    castProtocols: readonly CastProtocol[];
  }
}

/** The way to the receivers in a page's bar; nothing on devices that can't cast. */
export function CastAction() {
  if (find("appStateController").isTv) return null;
  if (!follow("castSessionController")?.castReady.value)
    return <PillButton look="plain" busy name={pick("Transmitir", "Cast")} />;
  return <CastButton controller={find("universalCastController")} protocols={find("castProtocols")} />;
}
