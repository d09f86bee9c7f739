/*
 * Tests the preferences and the state file beneath them on real files, with a new data folder for
 * each test. A restart is played by closing one test platform and opening another on the same
 * folder, so whatever the second one knows must have come from disk. The last test uses a separate
 * process instead, because it has to be killed in the middle of its work.
 */
import { spawn } from "node:child_process";
import { once } from "node:events";
import { mkdir, mkdtemp, readdir, readFile, rm, writeFile } from "node:fs/promises";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { afterEach, beforeEach, expect, test } from "vitest";
import { createTestPlatform } from "../../src/platform/testing/index.ts";

let dataDir: string;
beforeEach(async () => {
  dataDir = await mkdtemp(join(tmpdir(), "lumora-preferences-"));
});
afterEach(() => rm(dataDir, { recursive: true }));

test("values keep their kinds over a restart", async () => {
  const first = await createTestPlatform({ dataDir });
  const { preferences } = first.platform;
  // Sent without waiting for each other, yet their order has to hold: `gone` is set and then
  // removed, which leaves the five keys counted below.
  await Promise.all([
    preferences.setDouble("double", 1.0),
    preferences.setInt("int", 1),
    preferences.setBool("bool", false),
    preferences.setString("text", "ñ"),
    preferences.setStringList("list", ["a", "b"]),
    preferences.setInt("gone", 1),
    preferences.remove("gone"),
  ]);
  // 1.5 is no int. The refusal must also leave the stored 1 alone, which the read after the
  // restart shows.
  await expect(preferences.setInt("int", 1.5)).rejects.toMatchObject({ code: "invalid" });
  await first.close();

  const second = await createTestPlatform({ dataDir });
  const again = second.platform.preferences;
  expect(await again.getDouble("double")).toBe(1);
  // 1.0 and 1 are the same number in JavaScript, so only the stored kind can tell that this one is
  // no int.
  expect(await again.getInt("double")).toBeNull();
  expect(await again.getInt("int")).toBe(1);
  expect(await again.getDouble("int")).toBeNull();
  expect(await again.getBool("bool")).toBe(false);
  expect(await again.getString("text")).toBe("ñ");
  expect(await again.getStringList("list")).toEqual(["a", "b"]);
  expect(await again.keys()).toHaveLength(5);
  await second.close();
});

test("an unreadable file is kept aside, and a bad value costs no other", async () => {
  const path = join(dataDir, "preferences.json");
  // `b` is valid JSON but has no kind, so it alone is left out.
  await writeFile(path, '{"a": {"kind": "int", "value": 1}, "b": 7}');
  const first = await createTestPlatform({ dataDir });
  expect(await first.platform.preferences.keys()).toEqual(["a"]);
  await first.close();

  // Cut off in the middle, so the file as a whole can't be parsed.
  await writeFile(path, '{"a": {"ki');
  const second = await createTestPlatform({ dataDir });
  await second.platform.preferences.setInt("c", 1);
  expect(second.log).toHaveLength(1);
  await second.close();
  const aside = (await readdir(dataDir)).find((name) => name.includes("unreadable"));
  expect(await readFile(join(dataDir, aside!), "utf8")).toBe('{"a": {"ki');

  // A folder now stands where the file belongs. The platform still has to start, and a readable
  // file has to be there in the end.
  await rm(path);
  await mkdir(path);
  const third = await createTestPlatform({ dataDir });
  await third.platform.preferences.setInt("c", 2);
  await third.close();
  expect(await readFile(path, "utf8")).toContain("2");
});

test("a host that is killed while it writes leaves a whole file", async () => {
  const path = join(dataDir, "state.json");
  const module = new URL("../storage/state_file.ts", import.meta.url).href;
  // Writes without end, about 300,000 characters each time. It reports only after its sixth write,
  // so a whole file exists before the kill.
  const script = `
    const { StateFile } = await import(${JSON.stringify(module)});
    const file = new StateFile(${JSON.stringify(path)});
    for (let n = 0; ; n++) { await file.write({ n, fill: "x".repeat(300_000) }); if (n === 5) console.log("writing"); }`;
  for (let round = 0; round < 3; round++) {
    const writer = spawn(process.execPath, ["--input-type=module", "-e", script], {
      stdio: ["ignore", "pipe", "inherit"],
    });
    await once(writer.stdout, "data");
    // Waits of 0, 7 and 14 ms let the kill fall on different moments of the writing.
    await new Promise((resolve) => setTimeout(resolve, round * 7));
    // This signal can't be caught, so the writer has no chance to finish or tidy up.
    writer.kill("SIGKILL");
    await once(writer, "exit");
    expect(JSON.parse(await readFile(path, "utf8")).fill).toHaveLength(300_000);
  }
});
