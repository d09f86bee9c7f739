/*
 * Frames a group of rows as a section that takes its accessible name from its own heading, through
 * an id that stays unique with several sections on a page.
 */
import type { ComponentChildren } from "preact";
import { useId } from "preact/hooks";
import "./settings_section.css";

interface SettingsSectionProps {
  readonly title: string;
  readonly children: ComponentChildren;
}

/** A titled card of rows. */
export function SettingsSection({ title, children }: SettingsSectionProps) {
  const id = useId();
  return (
    <section class="settings-section" aria-labelledby={id}>
      <h2 id={id} class="settings-section__title">
        {title}
      </h2>
      <div class="settings-section__card">{children}</div>
    </section>
  );
}
