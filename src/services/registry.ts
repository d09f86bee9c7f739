import { type Signal, signal } from "@preact/signals";

/**
 * The long-lived services by name. A subsystem adds its own to this list:
 * `declare module "./registry.ts" { interface Services { themeService: ThemeService } }`.
 */
// biome-ignore lint/suspicious/noEmptyInterface: filled by the subsystems through declaration merging
export interface Services {}

export type ServiceName = keyof Services;

const services = new Map<string, unknown>();
const makers = new Map<string, () => unknown>();
const followed = new Map<string, Signal<unknown>>();

/** Registers a service; one that stood under the name is disposed of. */
export function put<K extends ServiceName>(name: K, service: Services[K]): Services[K] {
  remove(name);
  services.set(name, service);
  const follower = followed.get(name);
  if (follower) follower.value = service;
  return service;
}

/** Has the service made when it is first looked for. */
export function putLazy<K extends ServiceName>(name: K, make: () => Services[K]): void {
  if (!services.has(name)) makers.set(name, make);
}

export function findOrNull<K extends ServiceName>(name: K): Services[K] | null {
  const make = makers.get(name);
  if (make) {
    makers.delete(name);
    services.set(name, make());
  }
  return (services.get(name) as Services[K] | undefined) ?? null;
}

/** Like `findOrNull`, for a view that may be drawn before the service comes: it is drawn again then. */
export function follow<K extends ServiceName>(name: K): Services[K] | null {
  let follower = followed.get(name);
  if (!follower) followed.set(name, (follower = signal(findOrNull(name))));
  return follower.value as Services[K] | null;
}

export function find<K extends ServiceName>(name: K): Services[K] {
  const service = findOrNull(name);
  if (service === null) throw new Error(`The service ${name} is not registered`);
  return service;
}

/** Takes the service out and disposes of it when it has a `dispose`. */
export function remove(name: ServiceName): void {
  makers.delete(name);
  const service = services.get(name) as { dispose?: () => void } | undefined;
  services.delete(name);
  const follower = followed.get(name);
  if (follower) follower.value = null;
  service?.dispose?.();
}

export function removeAll(): void {
  for (const name of [...services.keys(), ...makers.keys()].reverse()) remove(name as ServiceName);
}
