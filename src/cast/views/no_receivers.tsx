/*
 * Fills the picker while it has no receiver to list: a progress ring during the search, then a
 * message with a button to search again. The picker owns the search and passes in its state and
 * the refresh.
 */
import {
  CastConnectedIcon,
  CastIcon,
  EmptyState,
  PillButton,
  ProgressRing,
  pick,
  RefreshIcon,
} from "../../ui_kit/index.ts";
import type { CastProtocol } from "../models/cast_device.ts";

/**
 * "ended" means that the waiting time ran out, "failed" that discovery reported or threw an error.
 */
export type ReceiverSearch = "running" | "ended" | "failed";

interface NoReceiversProps {
  readonly search: ReceiverSearch;
  readonly protocols: readonly CastProtocol[];
  readonly refresh: () => void;
}

/** In place of the receivers, as long as there is none. */
export function NoReceivers({ search, protocols, refresh }: NoReceiversProps) {
  if (search === "running") {
    return (
      <div class="cast-picker__search">
        <ProgressRing />
        <span>{pick("Buscando dispositivos…", "Looking for devices…")}</span>
      </div>
    );
  }
  return (
    <EmptyState icon={search === "failed" ? CastIcon : CastConnectedIcon} title={messageFor(search, protocols)}>
      <PillButton icon={RefreshIcon} label={pick("Volver a buscar", "Search again")} onTap={refresh} autofocus />
    </EmptyState>
  );
}

/**
 * A failure is told first, whatever the protocols. The advice about AirPlay settings appears only
 * if nothing but AirPlay was searched for.
 */
function messageFor(search: ReceiverSearch, protocols: readonly CastProtocol[]): string {
  if (search === "failed") return pick("No se pudo buscar dispositivos.", "The search for devices failed.");
  if (protocols.every((protocol) => protocol === "airPlay")) {
    return pick(
      "No se encontraron receptores AirPlay. Comprueba que AirPlay esté activado en el Roku y que ambos estén en la misma red.",
      "No AirPlay receivers were found. Check that AirPlay is on in the Roku and that both are in the same network.",
    );
  }
  return pick("No se encontraron dispositivos compatibles.", "No compatible devices were found.");
}
