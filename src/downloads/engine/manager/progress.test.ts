/*
 * Checks the way from a native report to what the user sees: NativeProgress turns reports into
 * changes, recordFromJson restores stored records, and noticeOf sums records up. Time is faked, so
 * each step between reports is set by hand, and the expected texts are Spanish because the
 * platform's locale is.
 */
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { type Platform, setPlatform } from "../../../platform/index.ts";
import type { NativeMediaDownloadProgress } from "../native_download_bridge.ts";
import type { MediaDownloadRecord } from "../records/media_download_record.ts";
import { recordFromJson } from "../records/record_json.ts";
import { noticeOf } from "./download_notice.ts";
import { NativeProgress } from "./native_progress.ts";

beforeEach(() => {
  vi.useFakeTimers();
  setPlatform({ device: { locale: "es" } } as Platform);
});
afterEach(() => {
  vi.useRealTimers();
  setPlatform(null);
});

/**
 * Built by recordFromJson, so fields that a test doesn't give hold the values of a restored
 * record.
 */
const record = (given: Partial<MediaDownloadRecord> = {}): MediaDownloadRecord => ({
  ...recordFromJson({ id: "1", folderName: "f", analysis: { title: "Film" } }),
  state: "downloading",
  ...given,
});
const report = (status: string, given: Partial<NativeMediaDownloadProgress> = {}) => ({
  status,
  downloadedBytes: 0,
  totalBytes: 0,
  message: "",
  completedResources: 0,
  totalResources: 0,
  waitsFor: null,
  ...given,
});

// The steps build on each other: one NativeProgress sees them all, and its sample and clock carry
// over. The record passed in stays the same, so a change is not fed back.
test("reports become changes: frequent ones are thinned out, and only what was counted changes the bytes", () => {
  const progress = new NativeProgress();
  const before = record({ status: "Antes", totalBytes: 9, totalResources: 3 });
  // The reported totals of 8 and 3 don't appear in the change, since nothing is "sized" yet.
  expect(progress.changeFor(report("sizing", { totalBytes: 8, totalResources: 3 }), before)).toEqual({
    state: "analyzing",
    status: "Calculando el tamaño real...",
    waitsFor: null,
    processingProgress: null,
    speedBytes: 0,
  });
  vi.advanceTimersByTime(1000);
  // This makes the first sample. With nothing to compare it to, the speed is the record's own, 0.
  const sized = progress.changeFor(report("sized", { downloadedBytes: 9000 }), before);
  expect(sized).toMatchObject({ downloadedBytes: 9000, speedBytes: 0 });
  vi.advanceTimersByTime(1000);
  // 500 bytes more in one second. The reported total of 0 is left out, so the record's 9 would
  // stay.
  expect(progress.changeFor(report("progress", { downloadedBytes: 9500 }), before)).toEqual({
    state: "downloading",
    status: "Descargando recursos...",
    waitsFor: null,
    downloadedBytes: 9500,
    processingProgress: null,
    speedBytes: 500,
  });
  vi.advanceTimersByTime(100);
  // 100 ms after the last change is less than the 250 ms pause.
  expect(progress.changeFor(report("progress", { downloadedBytes: 9600 }), before)).toBeNull();
  // Passes at the same moment because "retrying" isn't thinned out. Its empty message keeps the
  // old status, and the drop from 9500 to 100 bytes gives a speed of 0.
  expect(progress.changeFor(report("retrying", { downloadedBytes: 100 }), before)).toMatchObject({
    status: "Antes",
    speedBytes: 0,
  });
  vi.advanceTimersByTime(300);
  expect(progress.changeFor(report("muxing", { downloadedBytes: 50, totalBytes: 200 }), before)).toEqual({
    state: "muxing",
    status: "Combinando video y audio sin recodificar...",
    waitsFor: null,
    processingProgress: 0.25,
    speedBytes: 0,
  });
});

test.each([
  ["downloading", "paused", 7],
  ["paused", "paused", 5],
  ["completed", "completed", 5],
])("what was stored of a run counts only while the list says that it runs: %s", (stored, state, downloadedBytes) => {
  const json = { id: "1", folderName: "f", analysis: {}, state: stored, downloadedBytes: 5, totalBytes: 9 };
  // The second argument holds the figures of runs by record id. Its 7 replaces the stored 5 only
  // for "downloading", which comes back as paused.
  const restored = recordFromJson(json, { 1: { downloadedBytes: 7 } });
  expect(restored).toMatchObject({ state, downloadedBytes, totalBytes: 9 });
});

test("the notice sums up what runs, and gives a share only when all shares are known", () => {
  const half = record({ downloadedBytes: 5, totalBytes: 10, speedBytes: 1536 });
  const merging = record({ state: "muxing", totalBytes: 10, processingProgress: 1 });
  const unknown = record({ state: "queued" });
  const done = record({ state: "completed" });
  expect(noticeOf([])).toEqual({
    active: 0,
    completed: 0,
    speed: "0 B/s",
    lines: [],
    progress: 0,
    indeterminate: false,
  });
  // The shares are 5/10 and 1, on average 0.75, given in thousandths as 750. The completed record
  // is counted but has no line and no part in the share.
  expect(noticeOf([done, half, merging])).toEqual({
    active: 2,
    completed: 1,
    speed: "1.5 KiB/s",
    lines: ["50.0% · Film", "100.0% · Film"],
    progress: 750,
    indeterminate: false,
  });
  // One record without a known share makes the whole indeterminate. Seven are active, but the
  // lines stop at five.
  const many = noticeOf([unknown, ...Array(6).fill(half)]);
  expect(many).toMatchObject({ active: 7, progress: 0, indeterminate: true });
  expect(many.lines).toEqual(["En cola · Film", ...Array(4).fill("50.0% · Film")]);
});
