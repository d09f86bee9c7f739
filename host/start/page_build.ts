import { spawnSync } from "node:child_process";
import {
  accessSync,
  constants,
  existsSync,
  linkSync,
  mkdirSync,
  readdirSync,
  readFileSync,
  renameSync,
  rmSync,
  statSync,
  writeFileSync,
} from "node:fs";
import { readFile, writeFile } from "node:fs/promises";
import { extname, join, resolve } from "node:path";
import { promisify } from "node:util";
import { brotliCompress, gzip, constants as zlib } from "node:zlib";
import { takeLock } from "../storage/process_lock.ts";

const root = resolve(import.meta.dirname, "../..");
const page = join(root, "dist");
const stamp = join(page, "sources.txt");
const cache = join(root, ".cache");
const longestBuildMs = 5 * 60_000;
const compressible = new Set([".html", ".js", ".css", ".json", ".svg", ".webmanifest", ".txt"]);

/**
 * Builds the page when its sources are not those that it was built from. Throws when it can't be built. Whoever comes
 * while another process builds waits, and mostly finds the page ready.
 */
export async function buildPageIfNeeded(announce: () => void): Promise<void> {
  if (isUpToDate()) return;
  checkWritable();
  mkdirSync(cache, { recursive: true });
  const unlock = takeLock(join(cache, "page.lock"), longestBuildMs);
  if (!unlock) throw new Error("Another process has been building the page for too long.");
  try {
    if (isUpToDate()) return;
    announce();
    await build();
  } finally {
    unlock();
  }
}

/** Another user may have built it, or own all of this. */
function checkWritable(): void {
  for (const path of [root, cache, join(cache, "page.lock"), page].filter(existsSync)) {
    try {
      accessSync(path, constants.W_OK);
    } catch {
      throw new Error(
        `The page has to be built, but you may not write to ${path}. Start Lumora once as its owner, or make it yours.`,
      );
    }
  }
}

function isUpToDate(): boolean {
  return existsSync(stamp) && readFileSync(stamp, "utf8") === stateOfSources();
}

/** Beside the old page, which a running host goes on serving meanwhile. */
async function build(): Promise<void> {
  // Left over from builds that were cut short.
  for (const name of readdirSync(cache)) {
    if (name.startsWith("page-")) rmSync(join(cache, name), { recursive: true, force: true });
  }
  const sources = stateOfSources();
  const next = join(cache, `page-${process.pid}`);
  const vite = join(root, "node_modules", "vite", "bin", "vite.js");
  const { status } = spawnSync(
    process.execPath,
    [vite, "build", "--bypass-lock", "--logLevel", "error", "--emptyOutDir", "--outDir", next],
    { cwd: root, stdio: ["ignore", "ignore", "inherit"] },
  );
  if (status !== 0) {
    rmSync(next, { recursive: true, force: true });
    throw new Error("The page could not be built; the lines above say why.");
  }
  await compressFiles(next);
  writeFileSync(join(next, "sources.txt"), sources);
  keepRecentParts(next);
  const old = `${next}-old`;
  if (existsSync(page)) renameSync(page, old);
  renameSync(next, page);
  rmSync(old, { recursive: true, force: true });
}

/** Changes whenever a file of the page is changed, added or removed. */
function stateOfSources(): string {
  const files = readdirSync(join(root, "src"), { recursive: true, withFileTypes: true })
    .filter((entry) => entry.isFile() && !/\.test\.tsx?$/.test(entry.name))
    .map((entry) => join(entry.parentPath, entry.name));
  files.push(join(root, "vite.config.ts"), join(root, "package-lock.json"));
  const newest = Math.max(...files.map((file) => statSync(file).mtimeMs));
  return `${files.length} files, the newest of ${new Date(newest).toISOString()}`;
}

/** A page that is open goes on loading the parts of the build that it came from. */
function keepRecentParts(next: string): void {
  const dayAgo = Date.now() - 24 * 60 * 60_000;
  const old = join(page, "parts");
  for (const name of existsSync(old) ? readdirSync(old) : []) {
    const [from, to] = [join(old, name), join(next, "parts", name)];
    if (!existsSync(to) && statSync(from).isFile() && statSync(from).mtimeMs > dayAgo) linkSync(from, to);
  }
}

async function compressFiles(folder: string): Promise<void> {
  const files = readdirSync(folder, { recursive: true, withFileTypes: true })
    .filter((entry) => entry.isFile() && compressible.has(extname(entry.name)))
    .map((entry) => join(entry.parentPath, entry.name));
  const brotli = { params: { [zlib.BROTLI_PARAM_QUALITY]: 9 } };
  await Promise.all(
    files.map(async (file) => {
      const content = await readFile(file);
      await writeFile(`${file}.br`, await promisify(brotliCompress)(content, brotli));
      await writeFile(`${file}.gz`, await promisify(gzip)(content, { level: 9 }));
    }),
  );
}
