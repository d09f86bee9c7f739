import { useEffect } from "preact/hooks";
import { find } from "../../services/registry.ts";
import { useExitGuard } from "./exit_guard.ts";
import { MainScaffold } from "./main_scaffold.tsx";

export function MainLayoutPage() {
  useExitGuard(() => find("mainLayoutController").handleBack());
  useEffect(() => find("mainLayoutController").ready(), []);
  return <MainScaffold />;
}
