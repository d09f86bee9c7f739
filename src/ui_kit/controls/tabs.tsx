import type { ComponentChildren } from "preact";
import { useLayoutEffect, useRef } from "preact/hooks";
import { scrollIntoMiddle } from "../focus/scrolling.ts";
import type { Icon } from "../icons.ts";
import type { TabController } from "./tab_controller.ts";
import "./tabs.css";

interface TabBarProps {
  readonly controller: TabController;
  readonly labels: readonly string[];
  readonly icons?: readonly Icon[];
  /** As wide as their labels; otherwise they share the width. The line scrolls when it is too short for them. */
  readonly scrolls?: boolean;
  readonly label?: string;
}

export function TabBar(props: TabBarProps) {
  return <Tabs {...props} look="underlined" />;
}

/** The seasons of a series: the chosen one is filled with the accent gradient. */
export function SeasonTabBar({ controller, labels }: Pick<TabBarProps, "controller" | "labels">) {
  return <Tabs controller={controller} labels={labels} scrolls look="seasons" />;
}

function Tabs({ controller, labels, icons, scrolls, label, look }: TabBarProps & { look: "underlined" | "seasons" }) {
  const bar = useRef<HTMLDivElement>(null);
  const index = controller.index.value;
  useLayoutEffect(() => {
    const tab = bar.current?.querySelector(`[data-key="tab-${index}"]`);
    if (tab) scrollIntoMiddle(tab, "horizontal");
  }, [index]);
  return (
    <div
      ref={bar}
      class={`tabs tabs--${look} ${scrolls ? "tabs--scrolling" : ""}`}
      role="tablist"
      aria-label={label}
      data-focus-group="selected"
    >
      {labels.map((text, position) => {
        const IconView = icons?.[position];
        return (
          <button
            key={position}
            type="button"
            class="tabs__tab"
            role="tab"
            aria-selected={position === index}
            data-key={`tab-${position}`}
            onClick={() => controller.animateTo(position)}
          >
            {IconView && <IconView size={20} aria-hidden="true" />}
            <span>{text}</span>
          </button>
        );
      })}
    </div>
  );
}

interface TabViewProps {
  readonly controller: TabController;
  /** One for each tab; drawn when its tab shows for the first time, and kept from then on. */
  readonly children: readonly (() => ComponentChildren)[];
}

export function TabView({ controller, children }: TabViewProps) {
  const seen = useRef(new Set<number>());
  const index = controller.index.value;
  seen.current.add(index);
  return (
    <div class="tab-view">
      {children.map((draw, position) =>
        seen.current.has(position) ? (
          <div key={position} class="tab-view__page" role="tabpanel" hidden={position !== index}>
            {draw()}
          </div>
        ) : null,
      )}
    </div>
  );
}
