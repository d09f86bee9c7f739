/*
 * Shows the pictures named in the page's arguments one by one. Arrow keys, buttons and swipes all
 * end in the controller's show, which keeps the index in range, and the index signal then renders
 * the picture that belongs to it. Zooming happens outside the render, straight on the elements,
 * through makeZoomable.
 */
import { useEffect, useRef, useState } from "preact/hooks";
import { usePage } from "../../navigation/page_stack.tsx";
import {
  AppImage,
  BrokenImageIcon,
  EmptyState,
  NextIcon,
  PageAppBar,
  PageScaffold,
  PillButton,
  PreviousIcon,
  ProgressRing,
  pick,
} from "../../ui_kit/index.ts";
import { GalleryController } from "./gallery_controller.ts";
import { makeZoomable } from "./picture_zoom.ts";
import "./gallery_page.css";

/** One picture at a time, which can be enlarged. */
export function GalleryPage() {
  const page = usePage();
  const [gallery] = useState(() => new GalleryController(page.arguments));
  const index = gallery.index.value;
  useEffect(() => {
    const pressed = (event: KeyboardEvent) => {
      // Other keys give undefined and are left to whoever else listens.
      const step = { ArrowLeft: -1, ArrowRight: 1 }[event.key];
      if (!step || !page.isFront.value) return;
      event.preventDefault();
      gallery.show(gallery.index.value + step);
    };
    // Listens in the capture phase, ahead of handlers on the elements inside; removal needs the
    // same flag to find the listener.
    window.addEventListener("keydown", pressed, true);
    return () => window.removeEventListener("keydown", pressed, true);
  }, [gallery, page]);
  const { items, title } = gallery;
  // Undefined with an empty list, where the index stays 0; the page then says that there are no
  // pictures.
  const item = items[index];
  // The index as key makes a new view for each picture, so the next one starts unzoomed and with
  // its own listeners.
  return (
    <PageScaffold
      appBar={<PageAppBar title={title} subtitle={items.length > 1 ? `${index + 1} / ${items.length}` : undefined} />}
    >
      {item ? (
        <>
          <ZoomablePicture
            key={index}
            url={item.url}
            label={title}
            onSwipe={(direction) => gallery.show(index + direction)}
          />
          {index > 0 && (
            <div class="gallery-page__arrow">
              <PillButton
                icon={PreviousIcon}
                name={pick("Anterior", "Previous")}
                onTap={() => gallery.show(index - 1)}
              />
            </div>
          )}
          {index < items.length - 1 && (
            <div class="gallery-page__arrow gallery-page__arrow--next">
              <PillButton icon={NextIcon} name={pick("Siguiente", "Next")} onTap={() => gallery.show(index + 1)} />
            </div>
          )}
        </>
      ) : (
        <EmptyState icon={BrokenImageIcon} title={pick("No hay imágenes", "No pictures")} />
      )}
    </PageScaffold>
  );
}

/** Enough to look closer without the picture growing coarse. */
const enlargedWidth = 2000;

interface ZoomablePictureProps {
  readonly url: string;
  readonly label: string;
  readonly onSwipe: (direction: 1 | -1) => void;
}

function ZoomablePicture({ url, label, onSwipe }: ZoomablePictureProps) {
  const frame = useRef<HTMLDivElement>(null);
  const swiped = useRef(onSwipe);
  // The listeners are attached once, but each render brings a new callback. The ref lets them
  // reach the latest one.
  swiped.current = onSwipe;
  // The frame and its first child are in place when the effect runs, as makeZoomable requires. The
  // function it returns is the clean-up.
  useEffect(() => makeZoomable(frame.current!, (direction) => swiped.current(direction)), []);
  return (
    <div ref={frame} class="gallery-page__frame">
      <AppImage
        class="gallery-page__picture"
        src={url}
        decodeWidth={enlargedWidth}
        fit="contain"
        label={label}
        placeholder={
          <span class="gallery-page__waiting">
            <ProgressRing />
          </span>
        }
      />
    </div>
  );
}
