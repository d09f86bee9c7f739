/*
 * Puts a title together as a collapsing header above up to three tabs. The details controller owns
 * the shared state: the scroll position, the tabs, the loaded items and whether the sources are
 * ready. The header and the button back to the top both watch that scroll position and can also
 * move it, while the tab bar and the views share one tab controller. Its number of tabs decides
 * how many labels and views are used.
 */
import { useComputed } from "@preact/signals";
import { CastAction } from "../../cast_flow/views/cast_action.tsx";
import type { BoundProps } from "../../navigation/route_binding.tsx";
import { find } from "../../services/registry.ts";
import {
  ActionGroup,
  AppImage,
  BackButton,
  MaxWidthBox,
  NestedScroll,
  PillButton,
  pick,
  TabBar,
  TabView,
  ToTopIcon,
} from "../../ui_kit/index.ts";
import type { TitleDetailsProps } from "../title/title_details_binding.ts";
import type { TitleDetailsController } from "../title/title_details_controller.ts";
import { DetailsBackdrop } from "./details_backdrop.tsx";
import { DetailsHeroHeader } from "./details_hero_header.tsx";
import { DetailsTab } from "./details_tab.tsx";
import { InfoTab } from "./info_tab/info_tab.tsx";
import { MissingPoster } from "./missing_poster.tsx";
import { RecommendationsSection } from "./recommendations_section.tsx";
import { backdropOf, posterOf } from "./title_pictures.ts";
import "./title_details_page.css";

/** With the tabs, which stay visible, the header is 360 high and collapses to 104. */
const headerHeight = { expanded: 312, collapsed: 56 };
/**
 * One key for each tab, in the order of the labels and views below, so that every tab has a scroll
 * position stored under its own name. A fourth tab would need a key here.
 */
const scrollKeys = ["details_tab_1", "about_tab", "recommendations_tab"];

/** A title on phones, tablets and computers. */
export function TitleDetailsPage({ controller: details }: BoundProps<TitleDetailsController>) {
  const tabs = details.tabs.value;
  const item = details.tmdbDetails.value;
  const currentItem = details.currentItem.value;
  const poster = posterOf(item, details.routeItem, currentItem);
  // Labels and views are cut to the number of tabs from the end, so with two tabs the
  // recommendations are what is left out. Both lists must keep the same order.
  const labels = [
    pick("Detalles", "Details"),
    pick("Más información", "More info"),
    pick("Recomendaciones", "Recommendations"),
  ];
  // The keys of type and id make the last two tabs start anew for another title. The TabView is
  // keyed by the number of tabs, so it is also rebuilt when that number changes.
  const views = [
    () => <DetailsTab details={details} />,
    () => <InfoTab key={`${item.type}-${item.id}`} item={item} onCollection={() => details.openCollection(item)} />,
    () => <RecommendationsSection key={`${item.type}-${item.id}`} item={item} />,
  ];
  return (
    <main class="title-details-page">
      <NestedScroll
        controller={details.scroll}
        expandedHeight={headerHeight.expanded}
        collapsedHeight={headerHeight.collapsed}
        backdrop={<DetailsBackdrop wide={backdropOf(item, currentItem)} poster={poster} />}
        header={
          <Header
            details={details}
            poster={<AppImage {...poster} errorView={<MissingPoster type={details.routeItem.type} />} />}
          />
        }
        pinned={
          <MaxWidthBox width={1180}>
            <TabBar controller={tabs} labels={labels.slice(0, tabs.length)} />
          </MaxWidthBox>
        }
        storageKey={scrollKeys[tabs.index.value]!}
      >
        <MaxWidthBox width={1180}>
          <TabView key={tabs.length} controller={tabs}>
            {views.slice(0, tabs.length)}
          </TabView>
        </MaxWidthBox>
      </NestedScroll>
      <ToTop details={details} />
    </main>
  );
}

function Header({ details, poster }: TitleDetailsProps & { readonly poster: preact.ComponentChildren }) {
  const { expanded, collapsed } = headerHeight;
  // Switches halfway: (312 - 56) / 2 = 128, so the header counts as collapsed beyond an offset of
  // 128. Computing it as a signal renders the header when the answer flips, not at every scroll
  // step.
  const isCollapsed = useComputed(() => details.scroll.offset.value > (expanded - collapsed) / 2);
  // Decides the label alone, but the button also needs that no action is running. During a started
  // playback it is therefore busy and still says "Watch now".
  const isReady = details.sourcesReady.value;
  return (
    <DetailsHeroHeader
      item={details.currentItem.value}
      poster={poster}
      leading={<BackButton onTap={() => void find("navigator").requestBack()} />}
      actions={
        details.castSession && (
          <ActionGroup>
            <CastAction />
          </ActionGroup>
        )
      }
      isCollapsed={isCollapsed.value}
      expand={() => details.scroll.expandHeader()}
      onPlay={details.offersPlay.value ? () => void details.playFromDetails() : null}
      ready={isReady && !details.actionBusy.value}
      playLabel={isReady ? pick("Ver ahora", "Watch now") : pick("Actualizando fuentes...", "Updating sources...")}
    />
  );
}

const farFromTop = 300;

function ToTop({ details }: TitleDetailsProps) {
  // Like the header's check, this renders again only when the limit is crossed; at exactly 300 the
  // button is still hidden.
  const isFar = useComputed(() => details.scroll.offset.value > farFromTop);
  if (!isFar.value) return null;
  return (
    <div class="title-details-page__to-top">
      <PillButton
        icon={ToTopIcon}
        name={pick("Subir", "To the top")}
        onTap={() => details.scroll.animateInnerTo(0, 500)}
      />
    </div>
  );
}
