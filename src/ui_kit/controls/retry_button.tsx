/*
 * Gives PillButton a refresh icon and a visible label, and leaves the action, look, size and
 * autofocus to the caller.
 */
import type { ComponentProps } from "preact";
import { RefreshIcon } from "../icons.ts";
import { pick } from "../texts/app_localizations.ts";
import { PillButton } from "./pill_button.tsx";

/** Beside the word on what failed. */
export function RetryButton(props: Pick<ComponentProps<typeof PillButton>, "onTap" | "look" | "small" | "autofocus">) {
  return <PillButton icon={RefreshIcon} label={pick("Reintentar", "Try again")} {...props} />;
}
