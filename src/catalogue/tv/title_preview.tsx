import type { ReadonlySignal } from "@preact/signals";
import { useEffect, useState } from "preact/hooks";
import { tmdbImageUrl } from "../../shared/items/index.ts";
import type { ItemBox } from "../../shared/messages/index.ts";
import { AppImage, pictureSide } from "../../ui_kit/index.ts";
import { TitleHeadline } from "../sections/title_headline.tsx";
import "./title_preview.css";

const changeMs = 500;
const pictureWidth = 640;

/** Large and calm, so that a title can be judged from the sofa before its page is opened. */
export function TitlePreview({ item }: { readonly item: ReadonlySignal<ItemBox | null> }) {
  const shown = item.value;
  return (
    // What it says also stands on the title's card and page.
    <div class="title-preview" aria-hidden="true">
      <Pictures path={shown?.backdropPath ?? null} />
      {shown && (
        <div key={shown.id} class="title-preview__text">
          <TitleHeadline item={shown} />
        </div>
      )}
    </div>
  );
}

/** The next one comes up over the one before. */
function Pictures({ path }: { readonly path: string | null }) {
  const [layers, setLayers] = useState<readonly (string | null)[]>([path]);
  if (layers.at(-1) !== path) setLayers([layers.at(-1)!, path]);
  useEffect(() => {
    if (layers.length === 1) return;
    const timer = setTimeout(() => setLayers(layers.slice(-1)), changeMs);
    return () => clearTimeout(timer);
  }, [layers]);
  return (
    <div class="title-preview__pictures">
      {layers.map(
        (layer) =>
          layer && (
            <AppImage
              key={layer}
              class="title-preview__picture"
              src={tmdbImageUrl(layer, "w1280")}
              decodeWidth={pictureSide(pictureWidth)}
              errorView={null}
            />
          ),
      )}
    </div>
  );
}
