export type PictureInPicture = { started(): void; stopped(): void };

/** Only what the browser would really do now. A remote control could not reach that window: a TV has none. */
export function canShowInPicture(video: HTMLVideoElement): boolean {
  if (document.documentElement.dataset.device === "tv") return false;
  return document.pictureInPictureEnabled && !video.disablePictureInPicture && video.videoWidth > 0;
}

export function hearPictureInPicture(video: HTMLVideoElement, { started, stopped }: PictureInPicture): void {
  video.addEventListener("enterpictureinpicture", started);
  video.addEventListener("leavepictureinpicture", stopped);
}

export async function leavePictureInPicture(video: HTMLVideoElement): Promise<void> {
  // The full-screen player has a document of its own
  const { ownerDocument } = video;
  if (ownerDocument.pictureInPictureElement === video) await ownerDocument.exitPictureInPicture().catch(() => {});
}
