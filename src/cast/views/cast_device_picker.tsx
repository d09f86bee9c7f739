/*
 * Opens a bottom sheet that searches for receivers and lets the viewer choose one. Discovery
 * starts when the sheet's view mounts and is stopped when it unmounts, while the rows come from
 * the controller's list of receivers, limited to the requested protocols. Rows once shown keep
 * their place, and the connected receiver is moved out of them to the top. A tap either opens the
 * AirPlay diagnostics or closes the sheet and connects.
 */
import { useEffect, useRef, useState } from "preact/hooks";
import { PillButton, pick, RefreshIcon, showBottomSheet, showSnackBar } from "../../ui_kit/index.ts";
import { type CastDevice, type CastProtocol, deviceKey } from "../models/cast_device.ts";
import { CastFailure } from "../models/cast_failure.ts";
import { isSessionConnected } from "../models/cast_session_state.ts";
import type { UniversalCastController } from "../universal/universal_cast_controller.ts";
import { showAirPlayDiagnostics } from "./airplay_diagnostics_dialog.tsx";
import { ignoreFailure } from "./ignore_failure.ts";
import { NoReceivers, type ReceiverSearch } from "./no_receivers.tsx";
import { ConnectedReceiver, looksAlike, needsDiagnosis, ReceiverRow } from "./receiver_rows.tsx";
import "./cast_device_picker.css";

interface PickerProps {
  readonly controller: UniversalCastController;
  readonly protocols: readonly CastProtocol[];
}

export function showCastDevicePicker(controller: UniversalCastController, protocols: readonly CastProtocol[]): void {
  showBottomSheet({
    label: pickerTitle(),
    scrollsInside: true,
    content: (sheet) => <CastDevicePicker controller={controller} protocols={protocols} close={() => sheet.close()} />,
  });
}

function pickerTitle(): string {
  return pick("Elige dónde verlo", "Choose where to watch");
}

function CastDevicePicker({ controller, protocols, close }: PickerProps & { readonly close: () => void }) {
  const { search, refresh } = useReceiverSearch({ controller, protocols });
  const state = controller.currentState.value;
  // A session over a protocol that this sheet does not offer is left out, so its receiver does not
  // appear here.
  const connected = isSessionConnected(state) && protocols.includes(state.protocol) ? state.device : null;
  // Holds only what is present now. A steady row whose key is missing here counts as gone, but not
  // while a search runs, since the receiver may still turn up.
  const found = controller.receivers.value.filter(({ protocol }) => protocols.includes(protocol));
  // Compared by key, as the session may hold a different object for the same receiver. Filtering
  // comes after the steady rows, so a disconnected receiver returns to its old place.
  const receivers = useSteadyRows(found).filter(
    (receiver) => !(connected && deviceKey(receiver) === deviceKey(connected)),
  );
  return (
    <section class="cast-picker">
      <header class="cast-picker__header">
        <h2 class="cast-picker__title">{pickerTitle()}</h2>
        {receivers.length > 0 && (
          <PillButton
            look="plain"
            icon={RefreshIcon}
            busy={search === "running"}
            name={pick("Volver a buscar", "Search again")}
            onTap={refresh}
          />
        )}
      </header>
      <div class="cast-picker__receivers">
        {connected && (
          <ConnectedReceiver receiver={connected} disconnect={() => ignoreFailure(controller.disconnectCast())} />
        )}
        {receivers.map((receiver) => (
          <ReceiverRow
            key={deviceKey(receiver)}
            receiver={receiver}
            hasTwin={receivers.some((other) => other !== receiver && looksAlike(other, receiver))}
            isGone={search !== "running" && !found.some((present) => deviceKey(present) === deviceKey(receiver))}
            onTap={() => {
              // The sheet stays open beneath the diagnostics, so the viewer can still choose
              // another receiver afterwards.
              if (needsDiagnosis(receiver)) return showAirPlayDiagnostics(controller, receiver);
              close();
              // Not awaited: the attempt goes on after the sheet has closed and reports a failure
              // by itself.
              void connect(controller, receiver);
            }}
          />
        ))}
        {receivers.length === 0 && !connected && (
          <NoReceivers search={search} protocols={protocols} refresh={refresh} />
        )}
      </div>
    </section>
  );
}

/** Rows stay where they are while the list is open, so that nobody taps another one; what is found later comes below. */
function useSteadyRows(found: readonly CastDevice[]): readonly CastDevice[] {
  // A Map keeps the order of first insertion, and setting a known key replaces the value without
  // moving it. If A and B are found first and later B and C, the rows are A, B, C with the newer
  // B. Nothing is removed until the view goes.
  const rows = useRef(new Map<string, CastDevice>()).current;
  for (const receiver of found) rows.set(deviceKey(receiver), receiver);
  return [...rows.values()];
}

/** Looks for receivers as long as the view is there. */
function useReceiverSearch({ controller, protocols }: PickerProps) {
  const [search, setSearch] = useState<ReceiverSearch>("running");
  const timer = useRef<ReturnType<typeof setTimeout>>(undefined);
  const isThere = useRef(true);
  const isOnlyAirPlay = protocols.every((protocol) => protocol === "airPlay");

  // Clearing the timer keeps a pending "ended" from replacing a failure that was reported first.
  const end = (result: ReceiverSearch) => {
    clearTimeout(timer.current);
    if (isThere.current) setSearch(result);
  };
  // The old timer goes first, or it would end the new search too early. Discovery is stopped for
  // all protocols before any is started again. The timer at the end changes only what the view
  // shows: discovery itself continues until the next refresh or the unmount.
  const refresh = async () => {
    clearTimeout(timer.current);
    setSearch("running");
    try {
      await Promise.all(protocols.map((protocol) => controller.stopDiscovery(protocol)));
      // The sheet may have closed while the stops were awaited; starting now would leave a
      // discovery running that the cleanup has already passed.
      await Promise.all(protocols.map((protocol) => isThere.current && controller.startDiscovery(protocol)));
      // AirPlay receivers take their time to answer
      if (isThere.current) timer.current = setTimeout(() => end("ended"), isOnlyAirPlay ? 12_000 : 8000);
    } catch {
      end("failed");
    }
  };
  useEffect(() => {
    // The first callback is empty because the rows are read from controller.receivers; only the
    // second matters, and it turns the search into a failed one.
    const stopListening = controller.deviceUpdates.listen(
      () => {},
      () => end("failed"),
    );
    void refresh();
    return () => {
      // Set before anything else, so that a refresh still waiting starts no discovery and sets no
      // timer.
      isThere.current = false;
      clearTimeout(timer.current);
      stopListening();
      // Nobody is left to see a failure here, so it is dropped.
      Promise.all(protocols.map((protocol) => controller.stopDiscovery(protocol))).catch(() => {});
    };
  }, []);
  return { search, refresh: () => void refresh() };
}

/**
 * Catches everything, since its caller does not wait for it. A CastFailure shows its own message,
 * any other error the general one.
 */
async function connect(controller: UniversalCastController, receiver: CastDevice): Promise<void> {
  try {
    await controller.connect(receiver);
  } catch (error) {
    const text = pick("No se pudo conectar con el receptor.", "The receiver could not be reached.");
    showSnackBar({ text: error instanceof CastFailure ? error.message : text });
  }
}
