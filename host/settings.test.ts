import { mkdtempSync, rmSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { expect, test } from "vitest";
import { readSettings, settingsForPage, settingsOfEnvironment, settingsOfFile, standInNames } from "./settings.ts";

test("the environment wins over the file, and an unusable value counts as none", () => {
  const environment = settingsOfEnvironment({
    LUMORA_TMDB_API_KEY: "from the environment",
    LUMORA_ENGINE_URL: "file:///etc/passwd",
    LUMORA_EXTRA_TORRENT_SITE_IDS: "one, two,",
    LUMORA_CAST_PROTOCOLS: "dlna, googleCast, pigeon",
    LUMORA_PUSH_PORT: "many",
    LUMORA_UPDATES_ALLOWED: "false",
  });
  const file = {
    tmdbApiKey: "from the file",
    engineUrl: "https://engine.example/",
    deviceKind: "fridge",
    pushPort: 9000,
    updatesAllowed: true,
  };
  const settings = readSettings(environment, file);
  expect(settings).toMatchObject({
    tmdbApiKey: "from the environment",
    engineUrl: "https://engine.example",
    extraTorrentSiteIds: ["one", "two"],
    castProtocols: ["googleCast", "dlna"],
    deviceKind: "phone",
    pushPort: 9000,
    updatesAllowed: false,
    listenAddress: "127.0.0.1",
  });
  expect(JSON.stringify(settingsForPage(settings))).not.toContain("from the environment");
});

test("a settings file that can't be read is reported and sets nothing", () => {
  const folder = mkdtempSync(join(tmpdir(), "lumora-test-"));
  const reports: string[] = [];
  const read = () => settingsOfFile(folder, (line) => reports.push(line));
  expect([read(), reports.length]).toEqual([{}, 0]);
  for (const text of ["{ broken", "[1]", ""]) {
    writeFileSync(join(folder, "settings.json"), text);
    expect(read()).toEqual({});
  }
  expect(reports).toHaveLength(3);
  rmSync(folder, { recursive: true });
});

test("no key of the sample world goes with a real service, and none of the user's with the sample world", () => {
  const titleSites = ["tmdbSiteUrl", "wikidataUrl", "filmaffinityUrl", "imdbUrl"];
  const engine = ["engineUrl", "enginePublicKey", "translationUrl", "torrentPeers", "ads"];
  const cases: [given: Record<string, unknown>, standIns: string[]][] = [
    [{}, ["tmdbApiUrl", "tmdbApiKey", "tmdbImageUrl", ...titleSites, ...engine]],
    [{ tmdbApiKey: "key" }, engine],
    [
      { engineUrl: "https://a.example", tmdbImageUrl: "https://b.example" },
      ["tmdbApiUrl", "tmdbApiKey", ...titleSites],
    ],
  ];
  const others = ["updateUrl", "updatePublicKey", "videoSiteUrl", "videoPictureUrl"];
  for (const [given, names] of cases) expect(standInNames({}, given)).toEqual([...names, ...others]);
});
