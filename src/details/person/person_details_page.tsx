/*
 * Shows one person, in one layout for television and another for phones. Both are put together
 * from the same photo button, facts and row of known titles, which read the controller's signals
 * and so redraw by themselves as answers arrive. The name comes from the credit and is there at
 * once. The photo button hands over to the controller, which opens the gallery.
 */
import type { BoundProps } from "../../navigation/route_binding.tsx";
import { find } from "../../services/registry.ts";
import {
  AppImage,
  BackButton,
  MaxWidthBox,
  MediaGrid,
  NestedScroll,
  NestedScrollController,
  PageAppBar,
  PageScaffold,
  PersonIcon,
  ProgressRing,
  pick,
  posterCardHeight,
  px,
} from "../../ui_kit/index.ts";
import { useSectionController } from "../sections/use_section_controller.ts";
import { DetailsBackdrop } from "../title_page/details_backdrop.tsx";
import { wideUrl } from "../title_page/title_pictures.ts";
import { type PersonDetailsController, photoUrl } from "./person_details_controller.ts";
import { PersonFacts } from "./person_facts_view.tsx";
import "./person_details_page.css";

type PersonProps = BoundProps<PersonDetailsController>;

/**
 * On television the scaffold does the scrolling and brings the app bar; the phone layout has a
 * collapsing header and a scroller of its own, so it goes without the scaffold.
 */
export function PersonDetailsPage({ controller }: PersonProps) {
  return find("appStateController").isTv ? (
    <PageScaffold appBar={<PageAppBar title={controller.cast.name} />} scrolls>
      <PersonTvLayout controller={controller} />
    </PageScaffold>
  ) : (
    <PersonPhoneLayout controller={controller} />
  );
}

function PersonTvLayout({ controller }: PersonProps) {
  return (
    <div class="person-tv">
      <PersonProfileImage controller={controller} size={320} />
      <div class="person-tv__text">
        <h1 class="person-tv__name">{controller.cast.name}</h1>
        <PersonFacts controller={controller} />
        <KnownTitlesSection controller={controller} />
      </div>
    </div>
  );
}

/**
 * Heights of the phone header; between open and collapsed lie 340 − 56 = 284.
 */
const headerHeight = { expanded: 340, collapsed: 56 };

function PersonPhoneLayout({ controller }: PersonProps) {
  const { item, cast } = controller;
  const scroll = useSectionController(() => new NestedScrollController());
  // An empty backdrop path falls through to the poster. Without either, the empty value is passed
  // on below and no address is built from it.
  const picture = item.backdropPath || item.posterPath;
  return (
    <main class="person-page">
      <NestedScroll
        controller={scroll}
        expandedHeight={headerHeight.expanded}
        collapsedHeight={headerHeight.collapsed}
        storageKey="person"
        backdrop={<DetailsBackdrop wide={{ src: picture && wideUrl(picture) }} poster={{ src: item.posterPath }} />}
        header={
          <div class="person-header">
            <div class="person-header__photo" onFocusCapture={() => scroll.expandHeader()}>
              <PersonProfileImage controller={controller} size={132} isRound />
            </div>
            <div class="person-header__veil" />
            <h1 class="person-header__name">{cast.name}</h1>
            <div class="person-header__back">
              <BackButton onTap={() => void find("navigator").requestBack()} />
            </div>
          </div>
        }
      >
        <MaxWidthBox width={1000}>
          <div class="person-page__facts">
            <PersonFacts controller={controller} />
          </div>
          <KnownTitlesSection controller={controller} />
        </MaxWidthBox>
      </NestedScroll>
    </main>
  );
}

interface PersonProfileImageProps extends PersonProps {
  readonly size: number;
  /**
   * Also decides the first focus: the square television photo asks for it, the round phone one
   * doesn't.
   */
  readonly isRound?: boolean;
}

/** Opens the person's photos. */
function PersonProfileImage({ controller, size, isRound = false }: PersonProfileImageProps) {
  // Reading the path here ties the button to the person's signal, so the credit's photo gives way
  // to the person's own once that is loaded.
  const path = controller.personProfilePath;
  const name = pick("Abrir galería", "Open gallery");
  // The button stays usable without a photo; the controller then opens nothing. The icon that
  // stands in grows with the button, at 0.42 of its size: 134.4 for 320 and 55.44 for 132. `||
  // undefined` leaves the focus attribute out instead of writing "false".
  return (
    <button
      type="button"
      class={isRound ? "person-photo person-photo--round" : "person-photo"}
      style={{ width: px(size), height: px(size) }}
      aria-label={name}
      data-tooltip={name}
      data-key="photo"
      data-autofocus={!isRound || undefined}
      onClick={() => void controller.openPersonGallery()}
    >
      <AppImage
        src={path && photoUrl(path)}
        errorView={
          <span class="person-photo__nobody">
            <PersonIcon size={size * 0.42} strokeWidth={1.3} aria-hidden="true" />
          </span>
        }
      />
    </button>
  );
}

function KnownTitlesSection({ controller }: PersonProps) {
  const { cast, knownTitles, loadingTitles } = controller;
  const titles = knownTitles.value;
  // Has to come before the test for an empty list, since the list is empty while loading too. The
  // minimum height keeps room for a row of posters, so that the page moves less when they arrive.
  if (loadingTitles.value) {
    return (
      <div class="known-titles known-titles--waiting" style={{ minHeight: px(posterCardHeight) }}>
        <ProgressRing />
      </div>
    );
  }
  // A failed request ends here as well, so the section is left out without a message.
  if (titles.length === 0) return null;
  const heading = pick("Títulos conocidos", "Known titles");
  // The grid's key holds the person and the titles in order: person 5 with titles a and b gives
  // "person-5-a,b". Another person or another list therefore gives another key.
  return (
    <section class="known-titles">
      <h2 class="section-title">{heading}</h2>
      <MediaGrid
        form="row"
        items={titles}
        label={heading}
        viewKey={`person-${cast.id}-${titles.map(({ id }) => id).join(",")}`}
      />
    </section>
  );
}
