/*
 * Checks how a download choice picks its first tracks, follows a change of quality and restores
 * the labels of an earlier download. A new test platform is set before each test and closed after
 * it, and the second test keeps its remembered labels in that platform's preferences.
 */
import { afterEach, beforeEach, expect, test } from "vitest";
import { platform, setPlatform } from "../../../platform/index.ts";
import { createTestPlatform, type TestPlatform } from "../../../platform/testing/index.ts";
import { createTrack, type MediaAnalysis, mediaAnalysisFromJson } from "../analysis/media_analysis.ts";
import { DownloadChoice } from "./download_choice.ts";

let device: TestPlatform;
beforeEach(async () => {
  device = await createTestPlatform();
  setPlatform(device.platform);
});
afterEach(async () => {
  await device.close();
  setPlatform(null);
});

/**
 * The label equals the id, so expectations by label and by id name the same track.
 */
const audio = (id: string, groupId: string, isDefault = false) =>
  createTrack({ id, kind: "audio", label: id, url: "", groupId, isDefault });
const video = (id: string, groupId: string) => createTrack({ id, kind: "video", label: id, url: "", groupId });
const subtitle = (id: string, isDefault = false) =>
  createTrack({ id, kind: "subtitle", label: id, url: "", isDefault });
const analysis: MediaAnalysis = {
  ...mediaAnalysisFromJson({ kind: "hls" }),
  videoTracks: [video("high", "a"), video("low", "b")],
  audioTracks: [audio("a1", "a"), audio("a2", "a", true), audio("b1", "b")],
  subtitleTracks: [subtitle("es", true), subtitle("en")],
};

test("a quality brings the sounds that belong to it, and a usual one is always chosen", () => {
  const choice = new DownloadChoice(analysis);
  expect(choice.selection()).toMatchObject({ videoId: "high", audioLabels: ["a2"], subtitleLabels: ["es"] });
  // `a1` is added after `a2` yet comes first, because a selection follows the order of the
  // analysis, not of the clicks.
  choice.toggleAudio("a1");
  expect(choice.selection().audioLabels).toEqual(["a1", "a2"]);
  // Neither chosen sound is in group `b`, and that group has no default, so its first track, `b1`,
  // is taken.
  choice.chooseVideo("low");
  expect(choice.audioTracks.value.map(({ id }) => id)).toEqual(["b1"]);
  expect(choice.selection()).toMatchObject({ videoLabel: "low", audioLabels: ["b1"] });
  // Groups limit the sounds only for HLS; the same tracks as DASH are all offered.
  expect(new DownloadChoice({ ...analysis, kind: "dash" }).audioTracks.value).toHaveLength(3);
});

test("the last choice comes back by its labels, as far as there are such tracks", async () => {
  const last = new DownloadChoice(analysis);
  // `a2` and `es` are chosen by default, so these toggles remove them, leaving `a1` and `en` to be
  // remembered.
  last.toggleAudio("a2");
  last.toggleAudio("a1");
  last.toggleSubtitle("es");
  last.toggleSubtitle("en");
  await last.remember(last.selection());
  const next = new DownloadChoice(analysis);
  await next.applyRemembered();
  // `es` was not remembered but is the default of the new choice, and remembered subtitles are
  // added to the defaults.
  expect(next.selection()).toMatchObject({ audioLabels: ["a1"], subtitleLabels: ["es", "en"] });
  // `b1` exists but doesn't go with the first quality, so the label is passed over and the default
  // `a2` stays.
  await platform().preferences.setString("lumora.media_download.last_audio_label", "b1");
  const other = new DownloadChoice(analysis);
  await other.applyRemembered();
  expect(other.selection().audioLabels).toEqual(["a2"]);
});
