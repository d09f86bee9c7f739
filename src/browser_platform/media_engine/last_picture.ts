/** Pixels: enough for a picture that stands still for some seconds. */
const largestWidth = 1280;

/** Keeps the last picture in view while the element is emptied and filled anew. */
export class LastPicture {
  readonly #video: HTMLVideoElement;
  readonly #canvas = document.createElement("canvas");
  #isTaken = false;
  #isHeld = false;

  constructor(video: HTMLVideoElement) {
    this.#video = video;
  }

  /** While there is one: an element that seeks or has failed gives none away. */
  take(): void {
    const { readyState, error, videoWidth, videoHeight } = this.#video;
    if (this.#isHeld || readyState < HTMLMediaElement.HAVE_CURRENT_DATA || error || videoWidth === 0) return;
    const scale = Math.min(1, largestWidth / videoWidth);
    this.#canvas.width = Math.round(videoWidth * scale);
    this.#canvas.height = Math.round(videoHeight * scale);
    this.#canvas.getContext("2d")?.drawImage(this.#video, 0, 0, this.#canvas.width, this.#canvas.height);
    this.#isTaken = true;
  }

  /** Until `letGo`, as the element's background: a poster would give way to the first picture of the film. */
  hold(): void {
    this.take();
    if (this.#isHeld || !this.#isTaken) return;
    this.#isHeld = true;
    const { style } = this.#video;
    const { objectFit } = getComputedStyle(this.#video);
    const picture = new Image();
    picture.src = this.#canvas.toDataURL("image/jpeg");
    style.background = `center / ${objectFit === "cover" || objectFit === "contain" ? objectFit : "100% 100%"} no-repeat url(${picture.src})`;
    const hideElementsOwn = () => {
      if (this.#isHeld) style.objectPosition = "-1000vmax 0";
    };
    picture.decode().then(hideElementsOwn, hideElementsOwn);
  }

  letGo(): void {
    this.#isTaken = false;
    if (!this.#isHeld) return;
    this.#isHeld = false;
    this.#video.style.removeProperty("background");
    this.#video.style.removeProperty("object-position");
  }
}
