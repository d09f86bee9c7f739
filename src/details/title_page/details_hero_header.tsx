import type { ComponentChildren } from "preact";
import { engineConfiguration } from "../../content_engine/startup/engine_configuration.ts";
import type { ItemBox } from "../../shared/messages/index.ts";
import { DetailsMetaLine } from "./details_meta_line.tsx";
import { DetailsPrimaryAction } from "./details_primary_action.tsx";
import "./details_hero_header.css";

interface DetailsHeroHeaderProps {
  readonly item: ItemBox;
  readonly poster: ComponentChildren;
  /** At the start of the bar that stays. */
  readonly leading: ComponentChildren;
  /** At its end. */
  readonly actions?: ComponentChildren;
  /** More than half of the header has gone. */
  readonly isCollapsed: boolean;
  /** Keys reach the play button in the collapsed header too. */
  readonly expand: () => void;
  /** Without it there is no play button. */
  readonly onPlay: (() => void) | null;
  readonly ready: boolean;
  readonly playLabel: string;
}

/** Poster, name, facts and the play button on the backdrop; collapsed, only the name is left. */
export function DetailsHeroHeader(props: DetailsHeroHeaderProps) {
  const { item, isCollapsed, onPlay } = props;
  const isPlayable = onPlay !== null && engineConfiguration.value?.remoteConfig.enabledApp === true;
  return (
    <div class="details-hero">
      <div class="details-hero__bar">
        {props.leading}
        <div class="details-hero__name" aria-hidden="true">
          <DetailsMetaLine item={item} expansion={0} logoHeight={64} baseFontSize={18} />
        </div>
        {props.actions}
      </div>
      <div
        class="details-hero__expanded"
        data-focus-group="nearest"
        data-collapsed={isCollapsed || undefined}
        onFocusCapture={() => isCollapsed && props.expand()}
      >
        <div class="details-hero__poster">{props.poster}</div>
        <div class="details-hero__text">
          <DetailsMetaLine item={item} expansion={1} logoHeight={64} baseFontSize={18} alignStart />
          {isPlayable && <DetailsPrimaryAction ready={props.ready} label={props.playLabel} onTap={onPlay} />}
        </div>
      </div>
      <div class="details-hero__veil" />
    </div>
  );
}
