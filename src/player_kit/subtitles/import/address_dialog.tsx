/*
 * Asks for the address of a subtitle in a dialog with one text field. The typed text lives in a
 * signal made anew for each call, which the field writes and both ways of confirming read.
 */
import { signal } from "@preact/signals";
import {
  CancelButton,
  type DialogOptions,
  LinkIcon,
  PillButton,
  showDialog,
  TextField,
} from "../../../ui_kit/index.ts";

interface AddressDialogOptions extends Pick<DialogOptions<string>, "colors"> {
  readonly title: string;
  /** An example. */
  readonly hint: string;
  /** On the button that takes the address. */
  readonly load: string;
}

/** Null: cancelled. */
export function askForSubtitleAddress({ title, hint, load, colors }: AddressDialogOptions): Promise<string | null> {
  const text = signal("");
  const { result } = showDialog<string>({
    title,
    maxWidth: 560,
    colors,
    // Enter and the filled button do the same: they close the dialog with the trimmed text, and do
    // nothing while it is blank. Whether the text is a web address is left to the caller.
    content: (dialog) => (
      <TextField
        kind="url"
        label={hint}
        leading={<LinkIcon size={20} aria-hidden="true" />}
        value={text.value}
        autofocus
        onInput={(value) => {
          text.value = value;
        }}
        onSubmit={() => text.value.trim() && dialog.close(text.value.trim())}
      />
    ),
    actions: (dialog) => (
      <>
        <CancelButton onTap={() => dialog.close()} />
        <PillButton look="filled" label={load} onTap={() => text.value.trim() && dialog.close(text.value.trim())} />
      </>
    ),
  });
  return result;
}
