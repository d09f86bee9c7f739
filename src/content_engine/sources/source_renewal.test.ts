import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { setLogSink } from "../../shared/log.ts";
import { emptyInfoMedia, type InfoMedia } from "../options/info_media.ts";
import { type RenewApply, SourceRenewalService } from "./source_renewal.ts";

const minute = 60_000;
const held = (url: string | null): InfoMedia => ({
  ...emptyInfoMedia,
  url,
  renewal: { refreshAfter: 8 * minute, ttl: 10 * minute, obtainedAt: Date.now() },
});

let outcome: RenewApply;
let found: number;
let service: SourceRenewalService;
beforeEach(() => {
  vi.useFakeTimers();
  setLogSink(null);
  outcome = "applied";
  found = 0;
  service = new SourceRenewalService({ resolve: async () => held(`https://a/${++found}`), apply: async () => outcome });
});
afterEach(() => {
  service.cancelRenewal();
  vi.useRealTimers();
});

test("an address is renewed before it runs out, over and over, until nothing plays", async () => {
  service.setSource(held("https://a/0"));
  await vi.advanceTimersByTimeAsync(8 * minute - 1);
  expect(found).toBe(0);
  await vi.advanceTimersByTimeAsync(1);
  expect(service.option?.url).toBe("https://a/1");
  await vi.advanceTimersByTimeAsync(8 * minute);
  expect(found).toBe(2);
  service.cancelRenewal();
  await vi.advanceTimersByTimeAsync(60 * minute);
  expect(found).toBe(2);
});

test("what the player refuses is tried again as long as the old address holds", async () => {
  outcome = "failed";
  service.setSource(held("https://a/0"));
  await vi.advanceTimersByTimeAsync(60 * minute);
  expect(found).toBe(12);
});

test("refusals: an address just renewed isn't the reason, and one that the player can't take in place is kept", async () => {
  const renew = () => service.renewAfterAuthError();
  expect((await renew()).outcome).toBe("failed");
  service.setSource(held("https://a/0"));
  expect((await Promise.all([renew(), renew()])).map((result) => result.outcome)).toEqual(["applied", "applied"]);
  expect([(await renew()).outcome, found]).toEqual(["failed", 1]);

  vi.setSystemTime(Date.now() + 15_000);
  outcome = "incompatible";
  const first = await renew();
  expect(await renew()).toEqual(first);
  expect([first.option?.url, found]).toEqual(["https://a/2", 2]);
});
