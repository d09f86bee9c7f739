/*
 * Shows a titled list of buttons in a dialog and resolves with the value of the row that is
 * tapped, or with null when it is cancelled.
 */
import { CancelButton, type Icon, showDialog } from "../../ui_kit/index.ts";
import "./list_dialog.css";

interface ListDialogOptions<T> {
  readonly title: string;
  readonly maxWidth?: number;
  readonly rows: readonly {
    readonly value: T;
    readonly label: string;
    readonly detail?: string;
    readonly icon?: Icon;
  }[];
}

/** Null: none of them. */
export function chooseFromList<T>({ title, maxWidth = 420, rows }: ListDialogOptions<T>): Promise<T | null> {
  const { result } = showDialog<T>({
    title,
    maxWidth,
    class: "list-dialog",
    // The index in the key keeps rows with equal labels apart. Only the first row asks for the
    // focus: the others get undefined, which leaves the attribute out, where false could be
    // written as text.
    content: (dialog) =>
      rows.map(({ value, label, detail, icon: IconView }, index) => (
        <button
          key={`${index} ${label}`}
          type="button"
          class="radio-option-row"
          data-autofocus={index === 0 || undefined}
          onClick={() => dialog.close(value)}
        >
          {IconView && <IconView size={22} aria-hidden="true" />}
          <span class="list-dialog__label">{label}</span>
          {detail && <span class="list-dialog__detail">{detail}</span>}
        </button>
      )),
    actions: (dialog) => <CancelButton onTap={() => dialog.close()} />,
  });
  return result;
}
