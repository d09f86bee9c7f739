import { useEffect } from "preact/hooks";
import { backPriority } from "../../navigation/index.ts";
import { find } from "../../services/registry.ts";
import { usePage } from "../root/page_stack.tsx";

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
