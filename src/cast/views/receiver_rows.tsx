/*
 * Draws the rows of the receiver picker, both those to choose from and the connected one, and
 * holds two tests on devices that the picker uses as well. One test decides whether a tap leads to
 * the diagnostics, the other whether a row must show its address.
 */
import {
  AirPlayIcon,
  CastConnectedIcon,
  CastIcon,
  InfoIcon,
  LinkOffIcon,
  PillButton,
  pick,
  TvIcon,
} from "../../ui_kit/index.ts";
import type { CastDevice } from "../models/cast_device.ts";

/**
 * Both tables are looked up by a receiver's protocol, so a new protocol needs an entry in each.
 */
const icons = { googleCast: CastIcon, airPlay: AirPlayIcon, dlna: TvIcon };
const protocolNames = { googleCast: "Google Cast", airPlay: "AirPlay", dlna: "DLNA" };

/** An AirPlay receiver that nothing can be sent to yet. */
export function needsDiagnosis({ protocol, extra }: CastDevice): boolean {
  // Anything but a strict true, including a missing senderReady, sends an AirPlay receiver to the
  // diagnostics. Other protocols never need them.
  return protocol === "airPlay" && extra.senderReady !== true;
}

/** Only their addresses tell them apart. */
export function looksAlike(a: CastDevice, b: CastDevice): boolean {
  return a.protocol === b.protocol && a.name === b.name && a.model === b.model;
}

interface ReceiverRowProps {
  readonly receiver: CastDevice;
  readonly hasTwin: boolean;
  /** The search has not found it again. */
  readonly isGone: boolean;
  readonly onTap: () => void;
}

export function ReceiverRow({ receiver, hasTwin, isGone, onTap }: ReceiverRowProps) {
  const { protocol, description, model, address } = receiver;
  const IconView = icons[protocol];
  // Empty parts are filtered out before joining. A DLNA receiver without a description and with
  // the model " TV 5 " reads "DLNA · TV 5", followed by its address only if it has a twin. A row
  // that is gone drops all of this, and its taps are ignored.
  const details = isGone
    ? [pick("No responde", "Not answering")]
    : [protocolNames[protocol], description?.trim(), model?.trim(), hasTwin && address];
  return (
    <button type="button" class="receiver-row" aria-disabled={isGone || undefined} onClick={() => !isGone && onTap()}>
      <span class="receiver-row__icon">
        <IconView size={22} aria-hidden="true" />
      </span>
      <span class="receiver-row__text">
        <span class="receiver-row__name">{receiver.name}</span>
        <span class="receiver-row__details">{details.filter(Boolean).join(" · ")}</span>
      </span>
      {needsDiagnosis(receiver) && (
        <InfoIcon size={20} aria-label={pick("Compatibilidad detectada", "Compatibility detected")} />
      )}
    </button>
  );
}

interface ConnectedReceiverProps {
  readonly receiver: CastDevice;
  readonly disconnect: () => void;
}

/**
 * A plain container rather than a button, because it holds the disconnect button and buttons must
 * not be nested.
 */
export function ConnectedReceiver({ receiver, disconnect }: ConnectedReceiverProps) {
  return (
    <div class="receiver-row receiver-row--connected">
      <span class="receiver-row__icon">
        <CastConnectedIcon size={22} aria-hidden="true" />
      </span>
      <span class="receiver-row__text">
        <span class="receiver-row__name">{receiver.name}</span>
        <span class="receiver-row__details">{pick("Conectado", "Connected")}</span>
      </span>
      <PillButton small icon={LinkOffIcon} label={pick("Desconectar", "Disconnect")} onTap={disconnect} />
    </div>
  );
}
