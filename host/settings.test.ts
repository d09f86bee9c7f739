/*
 * Checks how settings come together from the environment, a settings file and the sample world.
 * Each source is a plain record, and `readSettings` takes the first usable value for each name,
 * then a default. The later tests follow which of the sample's values give way once the user names
 * a service.
 */
import { mkdtempSync, rmSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { expect, test } from "vitest";
import {
  readSettings,
  settingsBesideSample,
  settingsForPage,
  settingsOfEnvironment,
  settingsOfFile,
} from "./settings.ts";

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
  // The `file:` address and the port "many" are unusable, so the file's values step in, while
  // "false" is usable and beats the file's `true`. Protocols come in the order of the known list,
  // not of the text, and without "pigeon".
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
  // The array is filled from left to right, so the count is taken after the read: a missing file
  // is no fault.
  expect([read(), reports.length]).toEqual([{}, 0]);
  for (const text of ['{\n"pushPort": 1\n"pushKey": "secret"}', '{"pushKey": secret}', "[1]", ""]) {
    writeFileSync(join(folder, "settings.json"), text);
    expect(read()).toEqual({});
  }
  expect(reports).toHaveLength(4);
  expect(reports[0]).toMatch(/JSON.*line 3/);
  expect(reports.join()).not.toContain("secret");
  rmSync(folder, { recursive: true });
});

// In UTF-16 the mark's first byte is 0xff, which picks the decoder; the decoder then drops the
// mark.
test.each(["utf8", "utf16le"] as const)("a settings file may begin with the mark of its encoding, %s", (encoding) => {
  const folder = mkdtempSync(join(tmpdir(), "lumora-test-"));
  writeFileSync(join(folder, "settings.json"), '\uFEFF{"pushKey": "ñ"}', encoding);
  expect(settingsOfFile(folder, () => {})).toEqual({ pushKey: "ñ" });
  rmSync(folder, { recursive: true });
});

test("the sample world's services go with its script or a title service of the user's, whose key they never get", () => {
  const names = [
    "tmdbApiUrl",
    "tmdbApiKey",
    "tmdbImageUrl",
    "imdbUrl",
    "videoPictureUrl",
    "engineUrl",
    "enginePublicKey",
  ];
  // Each value names its owner, so the result shows who gave it.
  const valuesOf = (owner: string, only = names) =>
    Object.fromEntries(only.map((name) => [name, name.endsWith("Url") ? `https://${owner}.example` : owner]));
  const rows = [
    // titles, their key, pictures, links, trailers, script, its key
    ["", "sample sample sample sample sample sample sample"],
    ["tmdbApiKey", "sample sample sample sample sample sample sample"],
    ["enginePublicKey", "sample sample sample sample sample sample sample"],
    ["tmdbApiKey tmdbImageUrl", "sample sample own sample sample sample sample"],
    ["tmdbApiUrl", "own none public public public sample sample"],
    ["tmdbApiKey tmdbApiUrl", "own own public public public sample sample"],
    ["engineUrl enginePublicKey", "none none public public public own own"],
    ["engineUrl enginePublicKey tmdbApiKey", "public own public public public own own"],
  ];
  // Take `engineUrl enginePublicKey`: the sample's title service goes with its script, and the
  // public one is emptied for want of a key, hence "none none". Adding `tmdbApiKey` makes that
  // "public own".
  const found = rows.map(([given]) => {
    const own = valuesOf("own", given!.split(" ").filter(Boolean));
    const settings: Record<string, unknown> = settingsBesideSample(valuesOf("sample"), {}, own);
    // An empty setting matches as "", which `??` lets through and `||` below turns into "none"; a
    // default address matches nothing and counts as "public".
    const owners = names.map((name) => /^$|own|sample/.exec(String(settings[name]))?.[0] ?? "public");
    return [given, owners.map((owner) => owner || "none").join(" ")];
  });
  expect(found).toEqual(rows);
});

test("ads of the user's own show beside the sample script", () => {
  const [own, sample] = [{ units: { a: {} } }, { units: { b: {} } }];
  expect(settingsBesideSample({ ads: sample }, { ads: own }).ads).toEqual(own);
  expect(settingsBesideSample({ ads: sample }, {}).ads).toEqual(sample);
});
