/*
 * Replaces the browser's capability query with one that calls widths up to a limit smooth, and
 * checks which shortage is reported.
 */
import { afterEach, expect, test, vi } from "vitest";
import type { VideoTrack } from "../../shared/media_service/index.ts";
import { findDecoderShortage } from "./decoder_shortage.ts";

afterEach(() => vi.unstubAllGlobals());

// In the first row 2560 fails and 1920 is the first to pass. In the second 854 passes, but a
// picture no larger than 1920×1080 is then let off.
test.each([
  [3840, 2160, 1920, { hardwareMaxWidth: 1920, resolutionExceedsHardware: true }],
  [960, 540, 854, null],
  [960, 540, 0, { hardwareMaxWidth: 0, resolutionExceedsHardware: false }],
])("%d×%d where pictures up to a width of %d are smooth", async (width, height, smoothUpTo, expected) => {
  const decodingInfo = async ({ video }: { video: { width: number } }) => ({
    supported: true,
    smooth: video.width <= smoothUpTo,
  });
  vi.stubGlobal("navigator", { mediaCapabilities: { decodingInfo } });
  const track = { codec: "avc1.64001f", width, height, bitrate: 0, frameRate: 25 } as VideoTrack;
  const shortage = await findDecoderShortage(track);
  if (expected) expect(shortage).toMatchObject(expected);
  else expect(shortage).toBeNull();
});
