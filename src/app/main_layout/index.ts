export { chooseUiMode } from "./choose_ui_mode.tsx";
export { confirmExit } from "./confirm_exit.ts";
export { useExitGuard } from "./exit_guard.ts";
export { MainLayoutBinding } from "./main_layout_binding.ts";
export { MainLayoutController } from "./main_layout_controller.ts";
