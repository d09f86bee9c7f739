/*
 * Gives PillButton an icon and a name but no label, so it comes out round with the name as its
 * tooltip.
 */
import type { ComponentProps } from "preact";
import { BackIcon } from "../icons.ts";
import { pick } from "../texts/app_localizations.ts";
import { PillButton } from "./pill_button.tsx";

/** At the head of a page. */
export function BackButton(props: Pick<ComponentProps<typeof PillButton>, "onTap" | "look">) {
  return <PillButton icon={BackIcon} name={pick("Atrás", "Back")} viewKey="back" {...props} />;
}
