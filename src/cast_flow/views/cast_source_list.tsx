/*
 * Lists the sources of the current cast and switches the session to the one that is tapped. Which
 * source is selected and whether a cast is being prepared come from the session's signals, so the
 * marks follow by themselves.
 */
import { CheckCircleIcon, PlayCircleIcon, ProgressRing } from "../../ui_kit/index.ts";
import type { CastSessionController } from "../cast_session_controller.ts";
import { castOptionDisplayName } from "../session/cast_texts.ts";
import "./cast_source_list.css";

/** The other ways to play on the receiver what is cast. */
export function CastSourceList({ session }: { readonly session: CastSessionController }) {
  const sources = session.sources.value;
  const isPreparing = session.castPreparation.value !== null;
  if (!sources) return null;
  const { options, selectedIndex } = sources;
  return (
    <div class="cast-sources">
      {options.map((option, index) => {
        const isSelected = index === selectedIndex;
        const name = castOptionDisplayName(option);
        // A blank label gives way to the display name; the name gets a line of its own only when
        // it differs from the label.
        const label = option.label.trim();
        // `aria-disabled` doesn't stop clicks as `disabled` would, so `onClick` tests the same
        // condition: the selected source does nothing when idle, but can be tapped again while a
        // cast is being prepared.
        return (
          <button
            key={index}
            type="button"
            class="cast-sources__row"
            aria-current={isSelected || undefined}
            aria-disabled={(isSelected && !isPreparing) || undefined}
            data-autofocus={isSelected || undefined}
            onClick={() => (!isSelected || isPreparing) && session.switchToCastOption(index)}
          >
            <SourceMark isSelected={isSelected} isPreparing={isPreparing} />
            <span class="cast-sources__text">
              <span>{label || name}</span>
              {label && label !== name && <span class="cast-sources__name">{name}</span>}
            </span>
            <span class="cast-sources__counter">{`${index + 1}/${options.length}`}</span>
          </button>
        );
      })}
    </div>
  );
}

function SourceMark({ isSelected, isPreparing }: { readonly isSelected: boolean; readonly isPreparing: boolean }) {
  // The ring belongs to the selected source alone; the others keep their play icon during
  // preparation.
  if (isSelected && isPreparing) return <ProgressRing size={24} />;
  return isSelected ? (
    <CheckCircleIcon size={24} aria-hidden="true" />
  ) : (
    <PlayCircleIcon size={24} aria-hidden="true" />
  );
}
