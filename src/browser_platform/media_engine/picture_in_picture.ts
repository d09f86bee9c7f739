export type PictureInPicture = { started(): void; stopped(): void };

/** Only what the browser would really do now. */
export function canShowInPicture(video: HTMLVideoElement): boolean {
  return document.pictureInPictureEnabled && !video.disablePictureInPicture && video.videoWidth > 0;
}

export function hearPictureInPicture(video: HTMLVideoElement, { started, stopped }: PictureInPicture): void {
  video.addEventListener("enterpictureinpicture", started);
  video.addEventListener("leavepictureinpicture", stopped);
}

export async function leavePictureInPicture(video: HTMLVideoElement): Promise<void> {
  if (document.pictureInPictureElement === video) await document.exitPictureInPicture().catch(() => {});
}
