/*
 * Draws the page that a sections controller holds: a skeleton while it loads, a retry offer when
 * it failed, otherwise its sections as a spotlight, rows or grids. Rendering reads the
 * controller's signals, so the view follows them; taps go back as calls to reload, filter or load
 * more, and the outcome returns through the same signals. Only the section that shows the paged
 * list itself asks for further pages. The controller must have been opened before sections show,
 * as its request is then read without a check.
 */
import { effect } from "@preact/signals";
import type { ComponentChildren } from "preact";
import { useEffect } from "preact/hooks";
import { usePage } from "../../navigation/page_stack.tsx";
import { find } from "../../services/registry.ts";
import type { DataMain, SectionSite } from "../../shared/messages/index.ts";
import { EmptyState, ErrorIcon, MediaGrid, MovieIcon, ProgressLine, pick, RetryButton } from "../../ui_kit/index.ts";
import { FilterBar } from "./filter_bar.tsx";
import { openGenre } from "./genre_arguments.ts";
import { SectionHeading } from "./section_heading.tsx";
import type { SectionsController, SectionsState, ShownPage } from "./sections_controller.ts";
import { SectionsSkeleton } from "./sections_skeleton.tsx";
import type { ShownSection } from "./shown_sections.ts";
import { canBeSpotlight, Spotlight } from "./spotlight.tsx";
import "./sections_view.css";

interface SectionsViewProps {
  readonly controller: SectionsController;
  /** What the page will probably look like. */
  readonly skeleton: "home" | "grid";
  /** Above the sections, scrolling with them. */
  readonly header?: ComponentChildren;
  /** The posters alone, for a page that shows the title with the focus elsewhere. */
  readonly isCompact?: boolean;
  /** The site that will take the place of the one that the controller still has. */
  readonly nextSiteId?: string | null;
}

const loading: SectionsState = { kind: "loading" };

/** A scrolling page of sections; fills its parent. */
export function SectionsView({ controller, skeleton, header, isCompact = false, nextSiteId }: SectionsViewProps) {
  // While another site is about to take over, the old site's state is hidden behind the skeleton
  // and the key below already names the new site. Once the controller has opened that site the key
  // stays the same, so the scrolling element isn't replaced a second time.
  const state = nextSiteId ? loading : controller.state.value;
  const siteId = nextSiteId ?? controller.request?.siteId;
  const { isFront } = usePage();
  // The inner `effect` follows the `isFront` signal and returns its disposer, which `useEffect`
  // runs on unmount or when the controller changes. Without it the controller would go on showing
  // failure notices over other pages.
  useEffect(() => effect(() => controller.setInFront(isFront.value)), [controller, isFront]);
  return (
    // Another site begins at its top.
    <div key={siteId} class="sections-view" data-scroll-to={isCompact ? "start" : undefined}>
      {controller.isRefreshing.value && (
        <div class="sections-view__refreshing">
          <ProgressLine label={pick("Actualizando", "Refreshing")} />
        </div>
      )}
      {header}
      {state.kind === "loading" && <SectionsSkeleton form={skeleton} isCompact={isCompact} />}
      {state.kind === "failed" && <FailedPage onRetry={() => void controller.reload()} />}
      {state.kind === "shown" && <Sections shown={state} controller={controller} isCompact={isCompact} />}
    </div>
  );
}

function FailedPage({ onRetry }: { onRetry: () => void }) {
  return (
    <EmptyState
      icon={ErrorIcon}
      title={pick("El sitio no responde", "The site doesn't answer")}
      text={pick("Prueba otra vez o elige otro sitio.", "Try again, or choose another site.")}
    >
      <RetryButton look="filled" autofocus onTap={onRetry} />
    </EmptyState>
  );
}

interface SectionsProps {
  readonly shown: ShownPage;
  readonly controller: SectionsController;
  readonly isCompact: boolean;
}

function Sections({ shown, controller, isCompact }: SectionsProps) {
  const { isTv } = find("appStateController");
  const { page, filter } = shown;
  const siteId = controller.request!.siteId;
  // A filtered section stays even when it is empty, because the filter bar is drawn inside it:
  // dropping it would take away the means to choose another filter.
  const sections = shown.sections.filter((section) => section.isFiltered || section.section.items.length > 0);
  // The bar goes into the first filtered section only; without one this is -1, which matches no
  // index, and no bar is drawn.
  const filterPlace = sections.findIndex((section) => section.isFiltered);
  const filters = page.filtersGroup?.some((group) => group.filters.length > 0) && (
    <FilterBar groups={page.filtersGroup} chosen={filter} onChoose={(next) => void controller.chooseFilter(next)} />
  );
  if (sections.length === 0) {
    return <EmptyState icon={MovieIcon} title={pick("Ningún título encontrado", "Not found")} />;
  }
  return (
    <>
      {sections.map((shownSection, index) => {
        const { section } = shownSection;
        // The names change with the language.
        const key = `${siteId}/${index}`;
        // A section that is nameless or repeats the page's title gets no heading, and as a TV row
        // no "see all" either.
        const hasHeading = section.name !== "" && section.name !== page.title;
        const open = () => openSection(section, page, shownSection, siteId);
        // A heading that takes the focus would double the way from row to row; there the row's last card leads on.
        const isTvRow = isTv && !section.isGrid;
        // A first section that carries the filter bar stays a row or grid; a `filterPlace` of -1
        // or 2 leaves the spotlight possible.
        const isSpotlight = !isTv && index === 0 && filterPlace !== 0 && canBeSpotlight(section);
        return (
          <section
            key={key}
            class="sections-view__section"
            data-key={key}
            data-filtered={shownSection.isFiltered || undefined}
            data-scroll-whole={isTv || undefined}
          >
            {hasHeading && <SectionHeading section={section} onTap={isTvRow ? undefined : open} />}
            {index === filterPlace && filters}
            {isSpotlight ? (
              <Spotlight items={section.items} label={section.name} />
            ) : (
              <SectionItems
                shownSection={shownSection}
                shown={shown}
                viewKey={key}
                isCompact={isCompact}
                onSeeAll={isTvRow && hasHeading ? open : undefined}
              />
            )}
          </section>
        );
      })}
    </>
  );
}

interface SectionItemsProps {
  readonly shownSection: ShownSection;
  readonly shown: ShownPage;
  readonly viewKey: string;
  readonly isCompact: boolean;
  readonly onSeeAll?: () => void;
}

function SectionItems({ shownSection, shown, viewKey, isCompact, onSeeAll }: SectionItemsProps) {
  const { section, items, isLoading } = shownSection;
  const { paged } = shown;
  // Compared by identity, since the controller gives the last section `paged.items` itself. While
  // a filter change is waiting, the sections have lists of their own, so none counts as last and
  // nothing more is loaded.
  const isLast = items === paged.items;
  const pages = isLast ? paged.state.value : "finished";
  // Nothing counts as empty while it loads. The last section is judged by the paged list, which
  // can grow, the others by their own entries.
  const isEmpty = !isLoading && pages !== "loading" && (isLast ? paged.items.value : section.items).length === 0;
  if (isEmpty) return <EmptyState icon={MovieIcon} title={pick("Ningún título encontrado", "Not found")} />;
  return (
    <>
      <div class={section.isGrid ? "sections-view__grid" : undefined}>
        <MediaGrid
          form={section.isGrid ? "sliver" : "row"}
          items={items}
          label={section.name}
          viewKey={viewKey}
          isCompact={isCompact}
          onSeeAll={onSeeAll}
          isLoading={isLoading || pages === "loading"}
          onEndNear={isLast && pages === "idle" ? () => void paged.loadNext() : undefined}
        />
      </div>
      {pages === "failed" && (
        <p class="sections-view__more-failed">
          {pick("No se pudo cargar más.", "No more could be loaded.")}
          <RetryButton small onTap={() => void paged.loadNext()} />
        </p>
      )}
    </>
  );
}

function openSection(section: SectionSite, page: DataMain, { mediaType }: ShownSection, siteId: string): void {
  // The first name that isn't blank wins: with no `goToGenre`, a `genre` of spaces and the name
  // "Drama", the page opens for "Drama". If all are blank, the section's name is passed on as it
  // is.
  const names = [section.goToGenre, section.genre, section.name];
  const genreSelected = names.find((name) => name?.trim()) ?? section.name;
  openGenre({ genreSelected, mediaType, genres: page.genres ?? [], sourceSiteId: siteId });
}
