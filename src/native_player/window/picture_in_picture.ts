/*
 * Opens and leaves picture-in-picture for one video. Whether it is on follows from the started and
 * stopped callbacks alone, not from a call to show.
 */
import {
  canShowInPicture,
  hearPictureInPicture,
  leavePictureInPicture,
} from "../../browser_platform/media_engine/picture_in_picture.ts";

/** The browser's own small window for the video, which stays in view over other programs. */
export class PictureInPicture {
  readonly #video: HTMLVideoElement;
  #isOn = false;

  constructor(video: HTMLVideoElement) {
    this.#video = video;
    hearPictureInPicture(video, {
      started: () => {
        this.#isOn = true;
      },
      stopped: () => {
        this.#isOn = false;
      },
    });
  }

  get isOn(): boolean {
    return this.#isOn;
  }

  get canShow(): boolean {
    return canShowInPicture(this.#video);
  }

  async show(): Promise<void> {
    // A refusal is swallowed, so the promise resolving doesn't mean that the window opened.
    await this.#video.requestPictureInPicture().catch(() => {});
  }

  leave(): Promise<void> {
    return leavePictureInPicture(this.#video);
  }
}
