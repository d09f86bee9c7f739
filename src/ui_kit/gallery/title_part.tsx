/*
 * Shows a title page with a collapsing header, pinned tabs and a body that is either the long text
 * or a grid. The tab index decides both the body and the storageKey, so the two tabs are kept
 * apart under "details" and "more". The scroll controller is shared between NestedScroll and the
 * button that leads back to the top, which exists only while the offset is above 400.
 */
import { useMemo } from "preact/hooks";
import {
  AppImage,
  ArrowUpIcon,
  MediaGrid,
  NestedScroll,
  NestedScrollController,
  PillButton,
  PlayIcon,
  pick,
  ReadMoreText,
  TabBar,
  TabController,
} from "../index.ts";
import { longText, sampleTitles } from "./samples.ts";

/**
 * Made outside the component, so the grid gets the same array at each drawing.
 */
const titles = sampleTitles(90);

/** A page whose header collapses, with tabs that stay. */
export function TitlePart() {
  // Both controllers hold state that must outlive a drawing, so they are made once for each
  // mounted page.
  const scroll = useMemo(() => new NestedScrollController(), []);
  const tabs = useMemo(() => new TabController(2), []);
  const isList = tabs.index.value === 1;
  return (
    <>
      <NestedScroll
        controller={scroll}
        expandedHeight={320}
        collapsedHeight={64}
        header={
          <div class="gallery__header">
            <AppImage src="/wide-5.jpg" decodeWidth={960} />
            <div class="gallery__header-text">
              <h2>Órbita</h2>
              <PillButton look="filled" icon={PlayIcon} label={pick("Reproducir", "Play")} />
            </div>
          </div>
        }
        pinned={<TabBar controller={tabs} labels={[pick("Detalles", "Details"), pick("Recomendaciones", "More")]} />}
        storageKey={isList ? "more" : "details"}
      >
        <div class="gallery__example">
          {isList ? <MediaGrid form="sliver" items={titles} /> : <ReadMoreText text={longText} />}
        </div>
      </NestedScroll>
      {scroll.offset.value > 400 && (
        <div class="gallery__top">
          <PillButton
            icon={ArrowUpIcon}
            name={pick("Subir", "To the top")}
            onTap={() => scroll.animateInnerTo(0, 500)}
          />
        </div>
      )}
    </>
  );
}
