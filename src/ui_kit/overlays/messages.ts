import { type ReadonlySignal, signal } from "@preact/signals";
import type { Icon } from "../icons.ts";

export interface SnackBarOptions {
  readonly text: string;
  readonly title?: string;
  readonly icon?: Icon;
  /** A progress ring in place of the icon. */
  readonly spinner?: boolean;
  readonly action?: { readonly label: string; run(): void };
  /** Default 4000. */
  readonly durationMs?: number;
  /** Stays until it is closed; the user can do that unless it shows progress. */
  readonly keep?: boolean;
  /** Room left free below, such as for a navigation bar. */
  readonly bottomInset?: number;
}

export interface SnackBarHandle {
  close(): void;
  readonly closed: Promise<void>;
}

export interface ShownSnackBar extends SnackBarHandle {
  readonly id: number;
  readonly options: SnackBarOptions;
}

export interface ShownToast {
  readonly id: number;
  readonly text: string;
}

const toastMs = 3500;
const snackBar = signal<ShownSnackBar | null>(null);
const toast = signal<ShownToast | null>(null);
const hosts = signal(0);
let lastId = 0;

export const currentSnackBar: ReadonlySignal<ShownSnackBar | null> = snackBar;
export const currentToast: ReadonlySignal<ShownToast | null> = toast;

/** Takes the place of the one that shows. */
export function showSnackBar(options: SnackBarOptions): SnackBarHandle {
  hideSnackBar();
  const { promise, resolve } = Promise.withResolvers<void>();
  const timer = options.keep ? undefined : setTimeout(() => shown.close(), options.durationMs ?? 4000);
  const shown: ShownSnackBar = {
    id: ++lastId,
    options,
    closed: promise,
    close() {
      clearTimeout(timer);
      if (snackBar.value === shown) snackBar.value = null;
      resolve();
    },
  };
  snackBar.value = shown;
  return shown;
}

export function hideSnackBar(): void {
  snackBar.value?.close();
}

/** Whether there is a view that shows snack bars. */
export function hasSnackBarHost(): boolean {
  return hosts.value > 0;
}

/** Called by the view that shows them; ends with the answered function. */
export function addSnackBarHost(): () => void {
  hosts.value++;
  return () => void hosts.value--;
}

export function showToast(text: string): void {
  const shown = { id: ++lastId, text };
  toast.value = shown;
  setTimeout(() => {
    if (toast.value === shown) toast.value = null;
  }, toastMs);
}
