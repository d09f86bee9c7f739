/** Ends when the element has got that far, or when it is emptied: the medium is gone then. */
export function elementLoaded(video: HTMLVideoElement, event: "loadedmetadata" | "loadeddata"): Promise<void> {
  const { HAVE_METADATA, HAVE_CURRENT_DATA } = HTMLMediaElement;
  return new Promise((resolve) => {
    if (video.readyState >= (event === "loadeddata" ? HAVE_CURRENT_DATA : HAVE_METADATA)) resolve();
    else for (const heard of [event, "emptied"]) video.addEventListener(heard, () => resolve(), { once: true });
  });
}
