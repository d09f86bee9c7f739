import type { ComponentChildren, CSSProperties } from "preact";
import { useLayoutEffect, useRef, useState } from "preact/hooks";
import { tmdbImageUrl } from "../../shared/items/index.ts";
import { BrokenImageIcon } from "../icons.ts";
import { displayScale } from "../layout/display.ts";
import type { ImageSource } from "./native_image_requester.ts";
import { pictureCache } from "./picture_cache.ts";
import "./app_image.css";

export interface AppImageProps {
  /** A whole address, or a path of the picture service ("/abc.jpg"), which gets the size of posters. */
  readonly src: string | null;
  readonly headers?: ReadonlyMap<string, string> | null;
  /** "cover" by default. */
  readonly fit?: "cover" | "contain" | "fill";
  /** Largest size of the decoded picture, in its own pixels; default: the size at which it shows. */
  readonly decodeWidth?: number;
  readonly decodeHeight?: number;
  /** While it loads. */
  readonly placeholder?: ComponentChildren;
  /** When it fails, or there is no address. */
  readonly errorView?: ComponentChildren;
  /** What the picture shows; without it a screen reader passes over the picture. */
  readonly label?: string;
  readonly class?: string;
  readonly style?: CSSProperties;
  /** Shown over the picture. */
  readonly children?: ComponentChildren;
}

type State = { readonly address: string; readonly fades: boolean } | "loading" | "failed";

/** Fills the box that its surroundings give it. */
export function AppImage(props: AppImageProps) {
  const { src, headers = null, fit = "cover", decodeWidth, decodeHeight, label } = props;
  const frame = useRef<HTMLSpanElement>(null);
  const [state, setState] = useState<State>(src ? "loading" : "failed");

  // Before the first paint, so that a picture from the cache is there at once.
  useLayoutEffect(() => {
    if (!src) {
      setState("failed");
      return;
    }
    const isLimited = decodeWidth !== undefined || decodeHeight !== undefined;
    const source: ImageSource = {
      url: src.startsWith("/") && !src.startsWith("//") ? tmdbImageUrl(src, "w220_and_h330_face") : src,
      headers: headers?.size ? headers : null,
      ...(isLimited ? { maxWidth: decodeWidth, maxHeight: decodeHeight } : shownSize(frame.current!, fit)),
    };
    const found = pictureCache.find(source);
    if (found) {
      setState({ address: found.address, fades: false });
      return;
    }
    let isShown = true;
    const similar = pictureCache.findOtherSize(source);
    setState(similar ? { address: similar.address, fades: false } : "loading");
    const use = pictureCache.load(source);
    use.picture.then(
      ({ address }) => isShown && setState({ address, fades: similar === null }),
      () => isShown && !similar && setState("failed"),
    );
    return () => {
      isShown = false;
      use.cancel();
    };
  }, [src, headers, decodeWidth, decodeHeight, fit]);

  return (
    <span ref={frame} class={`app-image ${props.class ?? ""}`} style={props.style}>
      {state === "loading" && props.placeholder}
      {state === "failed" &&
        (props.errorView ?? (
          <span class="app-image__error">
            <BrokenImageIcon size={28} strokeWidth={1.5} aria-hidden="true" />
          </span>
        ))}
      {typeof state === "object" && (
        <img
          class={state.fades ? "app-image__picture app-image__picture--new" : "app-image__picture"}
          src={state.address}
          style={{ objectFit: fit }}
          alt={label ?? ""}
          decoding="async"
          draggable={false}
          onError={() => setState("failed")}
        />
      )}
      {props.children}
    </span>
  );
}

/** In device pixels. Only one side limits, or a picture that is cut to its frame would come out too small. */
function shownSize(frame: HTMLElement, fit: string): Pick<ImageSource, "maxWidth" | "maxHeight"> {
  const width = pictureSide(frame.offsetWidth);
  const height = pictureSide(frame.offsetHeight);
  if (!width || !height) return {};
  if (fit === "contain") return { maxWidth: width, maxHeight: height };
  return width > height ? { maxWidth: width } : { maxHeight: height };
}

/** Device pixels for a length on the page; in steps, so that views of nearly one size share a picture. */
export function pictureSide(length: number): number {
  return Math.ceil((length * displayScale()) / 40) * 40;
}
