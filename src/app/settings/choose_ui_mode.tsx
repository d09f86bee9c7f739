/*
 * Shows the stored TV mode in a dialog, stores a different choice and then says when it applies.
 * Nothing changes in the running interface.
 */
import { hasSnackBarHost, pick, RadioGroup, showDialog, showSnackBar, TvIcon } from "../../ui_kit/index.ts";
import { readTvModeOverride, storeTvModeOverride, type TvModeOverride } from "./tv_mode.ts";

/** Lets the user choose the interface of the next start. Ends when the dialog is closed. */
export async function chooseUiMode(): Promise<void> {
  const stored = await readTvModeOverride();
  const title = () => pick("Modo TV", "TV mode");
  const dialog = showDialog<TvModeOverride>({
    icon: TvIcon,
    title,
    // A tap on an option closes the dialog with that value, so there is no separate button to
    // confirm.
    content: ({ close }) => (
      <RadioGroup<TvModeOverride>
        label={title()}
        value={stored}
        onChange={close}
        options={[
          { value: "auto", label: pick("Automático (detectar el televisor)", "Automatic (detect the TV)") },
          { value: "tv", label: pick("Interfaz de TV (mando)", "TV interface (remote)") },
          { value: "mobile", label: pick("Interfaz de móvil (táctil)", "Phone interface (touch)") },
        ]}
      />
    ),
  });
  const choice = await dialog.result;
  // Null means that the dialog was closed without a choice. In both cases nothing is written and
  // no message appears.
  if (choice === null || choice === stored) return;
  await storeTvModeOverride(choice);
  // Asked only after storing, so the choice is kept even where no message can be shown.
  if (!hasSnackBarHost()) return;
  showSnackBar({
    text: pick("Se aplicará la próxima vez que abras la app.", "It will apply the next time you open the app."),
    durationMs: 4000,
  });
}
