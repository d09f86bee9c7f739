/*
 * Draws the subtitles due at the moment over the video, text lines as paragraphs and picture
 * subtitles as images. An observer writes the layer's size into a signal, and each change of it
 * draws the layer anew. From that size and the video's own follows the box that the picture fills,
 * which sets the gap below the lines and the place of the drawn subtitles.
 */
import { useSignal } from "@preact/signals";
import { useLayoutEffect, useMemo, useRef } from "preact/hooks";
import type { SubtitlePicture } from "../../shared/media_service/index.ts";
import type { ShownSubtitles } from "../../shared/subtitles/subtitle_clock.ts";
import type { VideoScale } from "../../shared/video_scale.ts";
import { cssColor } from "./css_color.ts";
import { subtitleMarkup } from "./subtitle_markup.tsx";
import { type SubtitleStyle, standardStyle } from "./subtitle_style.ts";
import "./subtitle_layer.css";

type Size = { width: number; height: number };

/**
 * At this colour drawn subtitles keep the colours of their image.
 */
const white = 0xffffffff;

interface SubtitleLayerProps {
  readonly shown: ShownSubtitles;
  readonly style: SubtitleStyle;
  /** Of the video's own picture. */
  readonly pictureSize: Size;
  readonly scale: VideoScale;
}

/** Lines and pictures, in the chosen size and colour, above whatever controls show. */
export function SubtitleLayer({ shown, style, pictureSize, scale }: SubtitleLayerProps) {
  const layer = useRef<HTMLDivElement>(null);
  // Zero until the observer first reports; text of the standard size then stands at its minimum of
  // 12px.
  const stage = useSignal<Size>({ width: 0, height: 0 });
  useLayoutEffect(() => {
    const observer = new ResizeObserver(([entry]) => {
      const { width, height } = entry!.contentRect;
      stage.value = { width, height };
    });
    observer.observe(layer.current!);
    return () => observer.disconnect();
  }, []);

  const { texts, pictures } = shown;
  const { size, color } = style;
  const picture = pictureBox(stage.value, pictureSize, scale);
  // The shorter side sets the text size: 1080 gives an enlargement of 2.7, so size 24 becomes
  // about 55px.
  const { width, height } = stage.value;
  // As big on a TV across the room as on a phone in the hand
  const enlargement = Math.max(0.4, Math.min(width, height) / 400);
  // The bar under a fitted picture: a 1600 by 900 video on a stage of 800 by 600 is 450 high,
  // which leaves 75.
  const below = Math.max(0, (height - picture.height) / 2);
  return (
    <div ref={layer} class="subtitles" aria-live="off">
      <div
        class="subtitles__lines"
        style={{
          "--below": `${below}px`,
          fontSize: `max(12px, ${size * enlargement * 0.85}px)`,
          color: cssColor(color),
        }}
      >
        {texts.map((text, place) => (
          <p key={`${place} ${text}`}>{subtitleMarkup(text)}</p>
        ))}
      </div>
      {pictures.length > 0 && (
        <div
          class="subtitles__pictures"
          style={{
            left: `${(width - picture.width) / 2}px`,
            top: `${(height - picture.height) / 2}px`,
            width: `${picture.width}px`,
            height: `${picture.height}px`,
            "--below-pictures": `${below}px`,
            "--size": Math.min(2, Math.max(0.4, size / standardStyle.size)),
          }}
        >
          {pictures.map((drawn) => (
            <DrawnSubtitle key={`${drawn.left} ${drawn.top} ${drawn.png.length}`} picture={drawn} color={color} />
          ))}
        </div>
      )}
    </div>
  );
}

function DrawnSubtitle({ picture, color }: { readonly picture: SubtitlePicture; readonly color: number }) {
  const { png, left, top, width, height, canvasWidth, canvasHeight } = picture;
  // Made anew only for another `png` array, so drawing the layer again doesn't load the image
  // again.
  const address = useMemo(() => URL.createObjectURL(new Blob([png as BlobPart], { type: "image/png" })), [png]);
  // Without this each blob would stay in memory for as long as the document lives.
  useLayoutEffect(() => () => URL.revokeObjectURL(address), [address]);
  const image = `url(${address})`;
  // Multiplying gives white parts the chosen colour and leaves black ones black. The mask is
  // needed because the background colour would otherwise fill the transparent parts of the
  // rectangle too.
  const tint = {
    backgroundColor: cssColor(color),
    backgroundBlendMode: "multiply",
    WebkitMaskImage: image,
    WebkitMaskSize: "100% 100%",
  };
  // Shares of the canvas hold at any box size: a `left` of 480 on a canvas 1920 wide is 25%.
  return (
    <div
      class="subtitles__picture"
      style={{
        left: `${(left / canvasWidth) * 100}%`,
        top: `${(top / canvasHeight) * 100}%`,
        width: `${(width / canvasWidth) * 100}%`,
        height: `${(height / canvasHeight) * 100}%`,
        backgroundImage: image,
        ...(color === white ? {} : tint),
      }}
    />
  );
}

/**
 * Only "fit" is worked out. Other scales, and a video size that is still zero, count as filling
 * the stage, which also avoids a division by zero.
 */
function pictureBox(stage: Size, medium: Size, scale: VideoScale): Size {
  if (scale !== "fit" || medium.width === 0 || medium.height === 0) return stage;
  const factor = Math.min(stage.width / medium.width, stage.height / medium.height);
  return { width: medium.width * factor, height: medium.height * factor };
}
