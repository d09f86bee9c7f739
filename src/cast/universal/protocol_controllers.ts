/*
 * Runs several protocol controllers as one: starts them in turn, merges their receivers into one
 * sorted list and passes their states and failures to a single listener. A protocol that fails to
 * start is reported and left out, while the others go on. `initialize` has to finish before `each`
 * is called; until then `available` and `require` go by the controllers that were given,
 * afterwards by those that started.
 */
import { type ReadonlySignal, signal } from "@preact/signals";
import { compareNames } from "../../shared/compare_names.ts";
import { BroadcastStream } from "../models/broadcast_stream.ts";
import type { CastDevice, CastProtocol } from "../models/cast_device.ts";
import { CastFailure } from "../models/cast_failure.ts";
import type { CastProtocolController, EventStream } from "../models/cast_protocol_controller.ts";
import type { CastSessionState } from "../models/cast_session_state.ts";
import { castFailure } from "../models/read_failure.ts";
import type { RunningCast } from "../models/running_cast.ts";

interface ProtocolListener {
  onState(state: CastSessionState): void;
  onFailure(failure: CastFailure, protocol: CastProtocol): void;
}

/** The protocols that work here, and the receivers that all of them find. */
export class ProtocolControllers {
  readonly #controllers: ReadonlyMap<CastProtocol, CastProtocolController>;
  readonly #listener: ProtocolListener;
  readonly #deviceUpdates = new BroadcastStream<readonly CastDevice[]>();
  /**
   * Kept apart by protocol because an update replaces the whole list of its own protocol and no
   * other.
   */
  readonly #deviceLists = new Map<CastProtocol, readonly CastDevice[]>();
  readonly #receivers = signal<readonly CastDevice[]>([]);
  readonly #available = new Set<CastProtocol>();
  #initialized = false;
  /**
   * Callers that arrive during the start wait for the same run, so the controllers start once,
   * with the first caller's `running`.
   */
  #initializing: Promise<void> | null = null;

  constructor(controllers: readonly CastProtocolController[], listener: ProtocolListener) {
    // One controller for each protocol: of two with the same one, the later replaces the earlier.
    // The map's order is also the order of starting.
    this.#controllers = new Map(controllers.map((controller) => [controller.protocol, controller]));
    this.#listener = listener;
  }

  get deviceUpdates(): EventStream<readonly CastDevice[]> {
    return this.#deviceUpdates;
  }

  get receivers(): ReadonlySignal<readonly CastDevice[]> {
    return this.#receivers;
  }

  get available(): CastProtocol[] {
    // A copy, so that callers can't alter the set.
    return [...(this.#initialized ? this.#available : this.#controllers.keys())];
  }

  /** `running`: what a page before this one left running. */
  async initialize(running: RunningCast | null): Promise<void> {
    if (this.#initialized) return;
    this.#initializing ??= this.#initializeAll(running);
    await this.#initializing;
  }

  requireInitialized(): void {
    if (!this.#initialized) throw new Error("Call UniversalCastController.initialize() first.");
  }

  /** Also one that may not work here. */
  find(protocol: CastProtocol): CastProtocolController | null {
    return this.#controllers.get(protocol) ?? null;
  }

  require(protocol: CastProtocol): CastProtocolController {
    const controller = this.find(protocol);
    // Before the start has finished `#available` is incomplete, so any controller that was given
    // passes.
    if (!controller || (this.#initialized && !this.#available.has(protocol))) {
      throw castFailure("unavailable", `${protocol} is not available on this platform.`);
    }
    return controller;
  }

  /** All that work, without a protocol. */
  async each(
    protocol: CastProtocol | undefined,
    action: (controller: CastProtocolController) => Promise<void>,
  ): Promise<void> {
    this.requireInitialized();
    // Each controller is looked up before the first action begins, so an unavailable protocol
    // fails the call with nothing done. Once they run, the actions run side by side, and the first
    // rejection rejects the call without stopping the rest.
    const controllers = (protocol ? [protocol] : [...this.#available]).map((each) => this.require(each));
    await Promise.all(controllers.map(action));
  }

  async #initializeAll(running: RunningCast | null): Promise<void> {
    let firstFailure: CastFailure | null = null;
    for (const controller of this.#controllers.values()) {
      const { protocol } = controller;
      // Listening begins before the controller starts, because its streams don't repeat what they
      // told earlier; receivers or states announced during the start would be lost.
      const subscriptions = this.#listenTo(controller);
      try {
        // Only the controller of the matching protocol is told of the running cast; the others get
        // null.
        await controller.initialize(running?.device.protocol === protocol ? running : null);
        this.#available.add(protocol);
      } catch (error) {
        // Otherwise a protocol that is not available could still add receivers and states.
        for (const stop of subscriptions) stop();
        const options = { cause: error, retryable: true };
        const failure =
          error instanceof CastFailure
            ? error
            : castFailure("unavailable", `${protocol} could not be initialized.`, options);
        this.#listener.onFailure(failure, protocol);
        // Thrown only if no protocol started. If the first of two fails and the second works, the
        // listener hears of it and the start succeeds; if both fail, the listener hears of both
        // and the first failure is thrown.
        firstFailure ??= failure;
      }
    }
    this.#initialized = true;
    if (this.#available.size === 0 && firstFailure) throw firstFailure;
  }

  #listenTo({ protocol, deviceUpdates, sessionStates }: CastProtocolController): (() => void)[] {
    const fail = (code: "discoveryFailed" | "connectionLost", message: string) => (cause: unknown) =>
      this.#listener.onFailure(new CastFailure(code, message, { cause, retryable: true }), protocol);
    return [
      deviceUpdates.listen(
        (devices) => this.#noteDevices(protocol, devices),
        fail("discoveryFailed", `Device discovery failed for ${protocol}.`),
      ),
      sessionStates.listen(
        (state) => this.#listener.onState(state),
        fail("connectionLost", "Casting session stream failed."),
      ),
    ];
  }

  #noteDevices(protocol: CastProtocol, devices: readonly CastDevice[]): void {
    this.#deviceLists.set(protocol, devices);
    // `flat` makes a new array, so the sorting below, which works in place, leaves the
    // controllers' own lists as they are. An empty list from one protocol removes its receivers
    // and keeps the others'.
    const all = [...this.#deviceLists.values()].flat();
    // Set before the event goes out, so a listener that reads `receivers` finds the same list that
    // it was handed.
    this.#receivers.value = all.sort((a, b) => compareNames(a.name, b.name));
    this.#deviceUpdates.emit(this.#receivers.value);
  }
}
