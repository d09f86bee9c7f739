import { CancelButton } from "../controls/cancel_button.tsx";
import { PillButton } from "../controls/pill_button.tsx";
import type { Icon } from "../icons.ts";
import { type DialogOptions, showDialog } from "./dialog.tsx";

interface QuestionOptions extends Pick<DialogOptions<boolean>, "icon" | "title" | "content" | "colors"> {
  /** On the button that says yes. */
  readonly yes: () => string;
  readonly yesIcon?: Icon;
  /** Most say yes: the focus begins there. */
  readonly expectsYes?: boolean;
  /** What is done then can't be brought back. */
  readonly isDangerous?: boolean;
}

/** True only for a yes, not when the dialog is closed in another way. */
export async function askYesOrNo(options: QuestionOptions): Promise<boolean> {
  const { yes, yesIcon, expectsYes, isDangerous = false, ...dialog } = options;
  const { result } = showDialog<boolean>({
    ...dialog,
    actions: ({ close }) => (
      <>
        <CancelButton onTap={() => close()} />
        <PillButton
          look={isDangerous ? "danger" : "filled"}
          icon={yesIcon}
          label={yes()}
          autofocus={expectsYes}
          onTap={() => close(true)}
        />
      </>
    ),
  });
  return (await result) === true;
}
