/*
 * Renders the buttons that open the receiver picker, after reducing the requested protocols to
 * those the controller has available. Google Cast gets one button and the remaining protocols
 * share a second; with nothing left, a disabled button stands in. Each button hands its own
 * protocols to the picker and shows a connection only if the session uses one of them.
 */
import { CastConnectedIcon, CastIcon, type Icon, PillButton, pick, TvIcon } from "../../ui_kit/index.ts";
import type { CastProtocol } from "../models/cast_device.ts";
import { isSessionConnected } from "../models/cast_session_state.ts";
import type { UniversalCastController } from "../universal/universal_cast_controller.ts";
import { showCastDevicePicker } from "./cast_device_picker.tsx";
import "./cast_button.css";

interface CastButtonProps {
  readonly controller: UniversalCastController;
  /** What it offers, as far as it works here. */
  readonly protocols: readonly CastProtocol[];
}

/** Leads to the receivers, and tells whether one is connected. Google Cast has a button of its own. */
export function CastButton({ controller, protocols }: CastButtonProps) {
  // The order follows the controller's list, not the one passed in.
  const offered = controller.availableProtocols.filter((protocol) => protocols.includes(protocol));
  if (offered.length === 0) {
    return (
      <PillButton
        look="plain"
        icon={CastIcon}
        disabled
        name={pick("Casting no disponible", "Casting is not available")}
      />
    );
  }
  const hasGoogleCast = offered.includes("googleCast");
  // For example, googleCast, airPlay and dlna give "Google Cast" and "Other devices", while
  // airPlay alone gives a single button labelled "Cast" with the cast icon.
  const others = offered.filter((protocol) => protocol !== "googleCast");
  return (
    <>
      {hasGoogleCast && (
        <ReceiversButton controller={controller} protocols={["googleCast"]} icon={CastIcon} label="Google Cast" />
      )}
      {others.length > 0 && (
        <ReceiversButton
          controller={controller}
          protocols={others}
          icon={hasGoogleCast ? TvIcon : CastIcon}
          label={hasGoogleCast ? nameOf(others) : pick("Transmitir", "Cast")}
        />
      )}
    </>
  );
}

function nameOf(protocols: readonly CastProtocol[]): string {
  return protocols.every((protocol) => protocol === "airPlay")
    ? "AirPlay"
    : pick("Otros dispositivos", "Other devices");
}

interface ReceiversButtonProps extends CastButtonProps {
  readonly icon: Icon;
  readonly label: string;
}

function ReceiversButton({ controller, protocols, icon, label }: ReceiversButtonProps) {
  const state = controller.currentState.value;
  // Both tests are needed: with an AirPlay session, the Google Cast button must not look
  // connected.
  const isConnected = isSessionConnected(state) && protocols.includes(state.protocol);
  const connectedTo = pick("conectado a", "connected to");
  return (
    <PillButton
      class={isConnected ? "cast-button cast-button--connected" : "cast-button"}
      look="plain"
      icon={isConnected ? CastConnectedIcon : icon}
      name={isConnected ? `${label} · ${connectedTo} ${state.device?.name ?? ""}` : label}
      onTap={() => showCastDevicePicker(controller, protocols)}
    />
  );
}
