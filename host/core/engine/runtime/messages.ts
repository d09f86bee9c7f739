/** Numbers are those of the caller; each `load` and `evaluate` has one `evaluated`, each `bridge` one `bridged`. */
export type ToRuntime =
  | { readonly kind: "load"; readonly id: number; readonly code: string }
  | { readonly kind: "evaluate"; readonly id: number; readonly code: string }
  | { readonly kind: "bridged"; readonly id: number; readonly result: string; readonly error: string };

export type FromRuntime =
  /** `result` is JSON text and counts only when `error` is empty. */
  | { readonly kind: "evaluated"; readonly id: number; readonly result: string; readonly error: string }
  | { readonly kind: "bridge"; readonly id: number; readonly payload: string }
  | { readonly kind: "log"; readonly isError: boolean; readonly text: string }
  /** What its requests tell of the line. */
  | { readonly kind: "answered"; readonly address: string; readonly ip: string }
  | { readonly kind: "failed"; readonly address: string; readonly isCut: boolean }
  /** The runtime can't go on. */
  | { readonly kind: "broken"; readonly reason: string };

export interface RuntimeLimits {
  /** How long the script may run without giving way. */
  readonly stretchMs: number;
  readonly memoryBytes: number;
}

export interface RuntimeSetup {
  readonly limits: RuntimeLimits;
  /** One 64-bit number: when the stretch that runs now began, in ms since 1970; 0 between stretches. */
  readonly busySince: SharedArrayBuffer;
}
