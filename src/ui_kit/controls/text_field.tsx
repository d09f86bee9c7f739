/*
 * Draws a text input whose value belongs to the caller: each edit goes out through `onInput` and
 * comes back as `value`. Enter hands over the current text if there is an `onSubmit`. An error
 * marks both the frame and the input, and a generated id ties its message to the input as a
 * description.
 */
import type { ComponentChildren } from "preact";
import { useId } from "preact/hooks";
import { type FocusNode, useFocusNode } from "../focus/focus_node.ts";
import { inputMode } from "../focus/input_mode.ts";
import "./text_field.css";

interface TextFieldProps {
  readonly value: string;
  readonly onInput: (value: string) => void;
  /** Enter, or the action key of a screen keyboard. */
  readonly onSubmit?: (value: string) => void;
  readonly label: string;
  readonly placeholder?: string;
  readonly leading?: ComponentChildren;
  readonly trailing?: ComponentChildren;
  /** Shown below; the field is marked as wrong. */
  readonly error?: string | null;
  /**
   * "search" and "decimal" are drawn as plain text inputs and differ only in what they ask of a
   * screen keyboard.
   */
  readonly kind?: "text" | "search" | "url" | "password" | "decimal";
  readonly autofocus?: boolean;
  /** It keeps its text, and the focus. */
  readonly readOnly?: boolean;
  readonly focusNode?: FocusNode | null;
  readonly viewKey?: string;
}

/** It would cover what was asked for. */
function hasScreenKeyboard(): boolean {
  return inputMode.value === "pointer" && matchMedia("(pointer: coarse)").matches;
}

export function TextField(props: TextFieldProps) {
  const { value, onInput, onSubmit, label, error, kind = "text" } = props;
  const node = useFocusNode(props.focusNode);
  const id = useId();
  return (
    <div class="text-field" data-wrong={error ? true : undefined}>
      <div class="text-field__frame">
        {props.leading}
        <input
          ref={node.attach}
          class="text-field__input"
          type={(kind === "search" || kind === "decimal" ? "text" : kind) as "text"}
          inputMode={kind === "decimal" ? "decimal" : undefined}
          enterKeyHint={kind === "search" ? "search" : "done"}
          value={value}
          placeholder={props.placeholder ?? label}
          aria-label={label}
          aria-invalid={error ? true : undefined}
          aria-describedby={error ? id : undefined}
          data-key={props.viewKey}
          data-autofocus={props.autofocus || undefined}
          readOnly={props.readOnly}
          autocomplete="off"
          spellcheck={false}
          onInput={(event) => onInput(event.currentTarget.value)}
          onKeyDown={(event) => {
            // While an input method is composing, Enter confirms its suggestion and must not
            // submit.
            if (event.key !== "Enter" || event.isComposing || !onSubmit) return;
            event.preventDefault();
            // Checked after the default is prevented, so a held Enter neither submits again nor
            // has an effect of its own.
            if (event.repeat) return;
            onSubmit(event.currentTarget.value);
            // Giving up the focus closes the screen keyboard; with keys or a mouse the field keeps
            // it for further typing.
            if (hasScreenKeyboard()) event.currentTarget.blur();
          }}
        />
        {props.trailing}
      </div>
      {error && (
        <p id={id} class="text-field__error">
          {error}
        </p>
      )}
    </div>
  );
}
