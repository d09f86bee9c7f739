/** Whoever shows one also knows what else it does. */
export interface RegisteredController {
  pause(): Promise<void>;
}

/** The controllers of each page, in the order in which their views came. */
const controllers = new Map<object, readonly RegisteredController[]>();

/** `page`: the one that the controller's view stands on; null where there is none. */
export function registerController(page: object | null, controller: RegisteredController): void {
  unregisterController(controller);
  if (page) controllers.set(page, [...(controllers.get(page) ?? []), controller]);
}

export function unregisterController(controller: RegisteredController): void {
  for (const [page, registered] of [...controllers]) {
    const others = registered.filter((other) => other !== controller);
    if (others.length > 0) controllers.set(page, others);
    else controllers.delete(page);
  }
}

/** The first that was registered. */
export function routeControllerOf(page: object): RegisteredController | null {
  return controllers.get(page)?.[0] ?? null;
}

/** Ends when each has paused or couldn't. */
export async function pauseAllControllers(): Promise<void> {
  await Promise.allSettled([...controllers.values()].flat().map((controller) => controller.pause()));
}
