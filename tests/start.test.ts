/*
 * Runs the host's start script as child processes and judges it from outside, by its output, its
 * exit status, the files it leaves and what its address answers. Every launch goes through `run`,
 * which gathers the output in one growing string that the tests poll until the address appears.
 * The tests share one data folder, made before the first and removed after the last, so a host or
 * an installed version left behind by one would change what the next finds.
 */
import { spawn } from "node:child_process";
import { once } from "node:events";
import { existsSync } from "node:fs";
import { mkdir, mkdtemp, readdir, readFile, rm, stat, writeFile } from "node:fs/promises";
import { createServer } from "node:net";
import { tmpdir } from "node:os";
import { join, resolve } from "node:path";
import { fileURLToPath, pathToFileURL } from "node:url";
import { afterAll, beforeAll, expect, test } from "vitest";
import { makeDataFolder } from "../host/storage/data_folder.ts";

const script = resolve(import.meta.dirname, "../host/start/start.ts");
let folder: string;

beforeAll(async () => {
  folder = await mkdtemp(join(tmpdir(), "lumora-test-"));
  makeDataFolder(folder);
});
afterAll(() => rm(folder, { recursive: true, force: true }));

/**
 * With `--no-open` no browser is started. Tests about the window call `startWith`, which leaves
 * that option out.
 */
const start = (...options: string[]) => startWith({}, "--no-open", ...options);

function startWith(environment: NodeJS.ProcessEnv, ...options: string[]) {
  // The options of a test come after the shared folder, so a second `--data` follows the first.
  // The tests that name a folder of their own rely on the later one winning.
  return run(environment, [script, "--data", folder, ...options]);
}

function run(environment: NodeJS.ProcessEnv, options: readonly string[]) {
  // The test's variables come last and so replace inherited ones such as PATH or HOME. Downloads
  // stay in the temporary folder unless a test says otherwise.
  const env = { ...process.env, LUMORA_DOWNLOAD_FOLDER: join(folder, "downloads"), ...environment };
  const child = spawn(process.execPath, options, { stdio: "pipe", env });
  let output = "";
  for (const stream of [child.stdout, child.stderr]) stream.on("data", (text) => (output += text));
  // Listened for from the start, since an exit that came before the listener would be missed. The
  // status is null when a signal ended the process, so a 0 after SIGTERM shows that the program
  // left by itself.
  const ended = once(child, "exit").then(([status]) => status as number | null);
  return { child, ended, output: () => output };
}

test("a host that runs is used again; one that was killed is not in the way", async () => {
  const first = start("--port", "0");
  await expect.poll(first.output).toMatch(/http:\S+key=\S+/);
  const again = start("--port", "0");
  expect(await again.ended).toBe(0);
  // Equal output means the same address with the same key: the second start found the running host
  // and made none of its own.
  expect(again.output()).toBe(first.output());

  // SIGKILL can't be caught, so the host leaves behind whatever it had written about itself, and
  // the next start has to cope with that.
  first.child.kill("SIGKILL");
  await first.ended;
  const next = start("--port", "0");
  await expect.poll(next.output).toMatch(/http:\S+key=\S+/);
  next.child.kill("SIGTERM");
  expect(await next.ended).toBe(0);
});

const packageNode = resolve(import.meta.dirname, "../node_modules/node/bin/node");

test.skipIf(!existsSync(packageNode))("with an old Node, a starter that is killed takes the host along", async () => {
  // Loaded before the starter, this makes `process.versions.node` read 20.0.0 while the Node that
  // runs stays the same.
  const old = "Object.defineProperty(process,'versions',{value:{...process.versions,node:'20.0.0'}})";
  const starter = resolve(script, "../with_packages.mjs");
  const options = ["--import", `data:text/javascript,${old}`, starter, script, "--data", folder, "--port", "0"];
  const { child, ended, output } = run({}, [...options, "--no-open"]);
  await expect.poll(output).toMatch(/http:\S+key=\S+/);
  const [address] = /http:\S+/.exec(output())!;
  expect((await fetch(address)).status).toBe(200);
  child.kill("SIGKILL");
  await ended;
  // Only the starter was killed, and `ended` tells of the starter alone. That the host went too
  // shows in its address: `fetch` rejects once nothing listens there.
  await expect.poll(() => fetch(address).catch(() => "gone")).toBe("gone");
});

test.skipIf(process.platform === "win32")("a new data folder is closed to other users", async () => {
  const fresh = join(folder, "fresh");
  const started = start("--port", "0", "--data", fresh);
  await expect.poll(started.output).toMatch(/http:\S+key=\S+/);
  // The mask keeps the rights of group and others: 0o700 leaves 0, while 0o755 would leave 0o055
  // and fail.
  expect((await stat(fresh)).mode & 0o077).toBe(0);
  started.child.kill("SIGTERM");
  expect(await started.ended).toBe(0);
});

test("an installed update runs in place of this version, unless it fails to start", async () => {
  const name = "0123456789abcdef";
  const starter = join(folder, "versions", name, "host", "start");
  await mkdir(starter, { recursive: true });
  await writeFile(join(folder, "versions", "next"), name);
  await writeFile(join(folder, "versions", name, "package.json"), '{"version": "99.0.0"}');

  // `process.send` exists only in a child started with a message channel. The 3 comes back as the
  // status of the start script, which proves that this file ran and not the host's own version.
  await writeFile(join(starter, "with_packages.mjs"), 'process.send("ready", () => process.exit(3));');
  expect(await start("--port", "0").ended).toBe(3);

  // Now it ends without having sent "ready". The start script must say so and then start its own
  // version, in that order, as the pattern below demands.
  await writeFile(join(starter, "with_packages.mjs"), "process.exit(1);");
  const own = start("--port", "0");
  await expect.poll(own.output).toMatch(/does not start[\s\S]*http:\S+key=\S+/);
  own.child.kill("SIGTERM");
  expect(await own.ended).toBe(0);
  // Otherwise the later tests would find this version too.
  await rm(join(folder, "versions"), { recursive: true });
});

/** A program that only writes down what it is started with; answers the file where that lies. */
async function recorder(path: string): Promise<string> {
  // The file appears under this name only by the move, so a reader never sees half a line.
  // `/bin/mv` is written out because some tests set a PATH that holds nothing but their own
  // programs.
  const seen = `${path}-options`;
  await writeFile(path, `#!/bin/sh\necho "$@" > ${seen}.part && /bin/mv ${seen}.part ${seen}`, { mode: 0o755 });
  return seen;
}

test.skipIf(process.platform === "win32")("the window draws as its user chose", async () => {
  const browser = join(folder, "browser");
  const seen = await recorder(browser);
  await writeFile(join(folder, "renderer.json"), '{"override": "software"}');
  const started = startWith({ DISPLAY: ":0", LUMORA_BROWSER_PATH: browser }, "--port", "0", "--tv");
  await expect.poll(() => readFile(seen, "utf8").catch(() => "")).toContain("--app=file:");
  expect(await readFile(seen, "utf8")).toMatch(/--start-fullscreen --disable-gpu/);
  started.child.kill("SIGTERM");
  expect(await started.ended).toBe(0);
});

test.skipIf(process.platform !== "linux")("a browser's command line lets no other user in", async () => {
  const own = join(folder, "own-browser");
  const home = join(folder, "home");
  await mkdir(home);
  const environments = [
    { seen: await recorder(own), LUMORA_BROWSER_PATH: own },
    // Without a Chromium the system opens whatever the user has.
    { seen: await recorder(join(home, "xdg-open")), LUMORA_BROWSER_PATH: "", PATH: home },
  ];
  for (const { seen, ...environment } of environments) {
    const started = startWith({ ...environment, DISPLAY: ":0", HOME: home }, "--port", "0");
    await expect.poll(() => readFile(seen, "utf8").catch(() => "")).toContain("file:");
    const options = await readFile(seen, "utf8");
    // Other users of the machine can read a command line, so it may name only a file. The address
    // with its key stands inside that file, which its owner alone may open.
    expect(options).not.toMatch(/http:|key=/);
    const page = fileURLToPath(options.match(/file:\S+/)![0]);
    expect((await stat(page)).mode & 0o077).toBe(0);
    const address = (await readFile(page, "utf8")).match(/http:[^"]+/)![0];
    expect((await fetch(address)).status).toBe(200);
    started.child.kill("SIGTERM");
    expect(await started.ended).toBe(0);
  }
  // The pages that led to the address must be gone once their hosts have ended.
  expect((await readdir(home)).filter((name) => name.endsWith(".html"))).toEqual([]);
});

test.skipIf(process.platform !== "linux")("a browser that doesn't start costs nobody the application", async () => {
  const programs = join(folder, "programs");
  await mkdir(programs);
  const [browser, opener] = [join(programs, "chromium"), join(programs, "xdg-open")];
  await writeFile(browser, "#!/bin/sh\nexit 1", { mode: 0o755 });
  const opened = await recorder(opener);
  const environment = { DISPLAY: "", WAYLAND_DISPLAY: "wayland-0", PATH: programs, HOME: programs };

  const first = startWith(environment, "--port", "0");
  await expect.poll(() => readFile(opened, "utf8").catch(() => "")).toContain(pathToFileURL(programs).href);
  // Writing to a file that exists keeps its mode, so the opener can still be run, but now it fails
  // as the browser does.
  await writeFile(opener, "#!/bin/sh\nexit 3");
  const again = startWith(environment, "--port", "0");
  expect(await again.ended).toBe(0);
  expect(again.output()).toContain("Open the address above by hand.");
  expect(first.output()).not.toContain("by hand");

  // It has shown the page in a window that was open.
  const seen = await recorder(browser);
  const third = startWith(environment, "--port", "0");
  expect(await third.ended).toBe(0);
  expect(await readFile(seen, "utf8")).toContain("--ozone-platform=wayland");
  expect(third.output()).not.toContain("by hand");
  first.child.kill("SIGTERM");
  expect(await first.ended).toBe(0);
});

// "." is the shared folder, where the settings are read from; "file/data" lies below a plain file,
// so it can't be made; "photos" already holds a folder. The dots in the patterns match either kind
// of path separator.
test.each([
  { what: "an address that isn't this machine's", data: ".", listenAddress: "nonsense", says: /listen on "nonsense"/ },
  {
    what: "a data folder that can't be one",
    data: "file/data",
    says: /can't write in .*file.data\. Choose another folder/,
  },
  { what: "a data folder with other things", data: "photos", says: /photos holds other things, .*photos.Lumora/ },
])("$what is named in one sentence", async ({ data, listenAddress = "", says }) => {
  await writeFile(join(folder, "file"), "");
  await mkdir(join(folder, "photos", "pictures"), { recursive: true });
  // Written anew for each case, so the bad address of the first doesn't stay for the others.
  await writeFile(join(folder, "settings.json"), JSON.stringify({ listenAddress }));
  const refused = start("--port", "0", "--data", join(folder, data));
  expect(await refused.ended).toBe(1);
  expect(refused.output()).toMatch(says);
  // Lines of a stack trace begin like this; the user is to see the sentence alone.
  expect(refused.output()).not.toContain("    at ");
  expect(await readdir(join(folder, "photos"))).toEqual(["pictures"]);
});

test("a port that another program uses is named", async () => {
  const other = createServer().listen(0, "127.0.0.1");
  // The system picks the port, so it is known only once the server listens.
  await once(other, "listening");
  const { port } = other.address() as { port: number };
  const refused = start("--port", String(port));
  expect(await refused.ended).toBe(1);
  expect(refused.output()).toContain(`Another program uses port ${port}.`);
  other.close();
});
