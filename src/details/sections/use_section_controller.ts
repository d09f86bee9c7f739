import { useEffect, useState } from "preact/hooks";

/** Lives as long as the view. */
export function useSectionController<T extends object>(make: () => T): T {
  const [controller] = useState(make);
  useEffect(() => () => (controller as { dispose?: () => void }).dispose?.(), [controller]);
  return controller;
}
