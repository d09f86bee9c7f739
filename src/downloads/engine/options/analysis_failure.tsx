import { PillButton, pick, RefreshIcon, showDialog } from "../../../ui_kit/index.ts";
import { WarningBanner } from "./warning_banner.tsx";

/** Answers whether the user wants to try again. */
export async function showAnalysisFailure(reason: string): Promise<boolean> {
  const dialog = showDialog<boolean>({
    title: () => pick("No se pudo analizar la fuente", "Could not analyze the source"),
    content: () => <WarningBanner text={reason} />,
    actions: ({ close }) => [
      <PillButton key="no" look="plain" label={pick("Cancelar", "Cancel")} onTap={() => close(false)} />,
      <PillButton
        key="again"
        look="filled"
        icon={RefreshIcon}
        label={pick("Reintentar", "Try again")}
        autofocus
        onTap={() => close(true)}
      />,
    ],
  });
  return (await dialog.result) === true;
}
