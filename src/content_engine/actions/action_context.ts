import type { Signal } from "@preact/signals";
import type { HttpClient } from "../../platform/index.ts";

/** What an action of the engine works with. */
export interface ActionContext {
  readonly http: HttpClient;
  readonly openPageDialogs: Signal<number>;
}
