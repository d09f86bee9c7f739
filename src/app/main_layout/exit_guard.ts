import { useEffect } from "preact/hooks";
import { backPriority } from "../../navigation/navigator.ts";
import { usePage } from "../../navigation/page_stack.tsx";
import { find } from "../../services/registry.ts";

/** Has the lowest page answer a request to go back. `handleBack` gives true to let it through. */
export function useExitGuard(handleBack: () => boolean): void {
  const page = usePage();
  useEffect(
    () =>
      find("navigator").onBack({
        name: "exit-guard",
        priority: backPriority.page,
        handle: () => page.isFront.value && !handleBack(),
      }),
    [],
  );
}
