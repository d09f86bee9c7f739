import { render } from "preact";
import { defaultPlayerConfiguration } from "../../src/page_player/configuration/player_configuration.ts";
import { TarvixController } from "../../src/page_player/controller/tarvix_controller.ts";
import { VideoController } from "../../src/page_player/engines/video_controller.ts";
import { defaultBuffering } from "../../src/player_kit/sources/buffering.ts";
import { createDataSource } from "../../src/player_kit/sources/data_source.ts";

export { connect } from "./player_page.ts";

/** Milliseconds from the address, or the path, to the first picture, and from a seek to the first picture there. */
export async function timesOfPlayer(address: string, seekToMs: number): Promise<{ first: number; seek: number }> {
  const controller = new VideoController(defaultBuffering);
  const place = addPlace();
  while (controller.textureId === null) await new Promise((resolve) => setTimeout(resolve));
  render(controller.platform.buildView(controller.textureId), place);
  // The view takes the picture over after it was drawn
  while (!place.querySelector("video")) await new Promise((resolve) => setTimeout(resolve));
  const video = place.querySelector("video")!;

  await anyMoment();
  const start = performance.now();
  const picture = pictureAt(video, 0);
  await (address.startsWith("/") ? controller.setFileDataSource(address) : controller.setNetworkDataSource(address));
  await controller.play();
  const first = (await picture) - start;

  await new Promise((resolve) => setTimeout(resolve, 500));
  const seekStart = performance.now();
  const sought = pictureAt(video, seekToMs / 1000);
  await controller.seekTo(seekToMs);
  const seek = (await sought) - seekStart;

  await controller.dispose();
  await clear(place);
  return { first, seek };
}

/** Until the first picture, with everything that it takes to play: by the player's controller, or by its engine alone. */
export async function timeToPicture(address: string, way: "controller" | "engine"): Promise<number> {
  const place = addPlace();
  await anyMoment();
  const start = performance.now();
  const { engine, end } = way === "engine" ? openEngine(address) : openController(address);
  while (!engine()?.textureId) await new Promise((resolve) => setTimeout(resolve));
  render(engine()!.platform.buildView(engine()!.textureId!), place);
  while (!place.querySelector("video")) await new Promise((resolve) => setTimeout(resolve));
  const first = (await pictureAt(place.querySelector("video")!, 0)) - start;
  await end();
  await clear(place);
  return first;
}

function openEngine(address: string) {
  const controller = new VideoController(defaultBuffering);
  void controller.setNetworkDataSource(address).then(() => controller.play());
  return { engine: () => controller, end: () => controller.dispose() };
}

function openController(address: string) {
  const remembers = { restoreProgress: true, restoreAudio: true, restoreSubtitle: true };
  const source = createDataSource({ type: "network", url: address, bufferingConfiguration: defaultBuffering });
  const controller = new TarvixController({ ...defaultPlayerConfiguration, ...remembers, autoPlay: true }, source);
  return { engine: () => controller.state.videoController.value, end: async () => controller.dispose() };
}

/** The same by the browser alone. */
export async function timeOfBareElement(address: string): Promise<number> {
  const video = document.createElement("video");
  const place = addPlace();
  place.append(video);
  await anyMoment();
  const start = performance.now();
  const picture = pictureAt(video, 0);
  video.src = address;
  await video.play();
  const first = (await picture) - start;
  video.removeAttribute("src");
  video.load();
  await clear(place);
  return first;
}

function addPlace(): HTMLElement {
  const place = document.createElement("div");
  place.style.cssText = "position: fixed; inset: 0; z-index: 9999; background: black";
  document.body.append(place);
  return place;
}

/** Pictures appear only when the screen is drawn; where between two drawings the wait begins must not count. */
function anyMoment(): Promise<void> {
  return new Promise((resolve) => setTimeout(resolve, 50 + Math.random() * 17));
}

/** Nothing of one measurement is still at work in the next. */
async function clear(place: HTMLElement): Promise<void> {
  place.remove();
  await new Promise((resolve) => setTimeout(resolve, 300));
}

/** When the first picture from this time of the film on was shown. */
function pictureAt(video: HTMLVideoElement, seconds: number): Promise<number> {
  return new Promise((resolve) => {
    const look: VideoFrameRequestCallback = (now, { mediaTime }) => {
      if (mediaTime > seconds - 1) resolve(now);
      else video.requestVideoFrameCallback(look);
    };
    video.requestVideoFrameCallback(look);
  });
}
