// Runs one of the project's scripts: `node with_packages.mjs script.ts arguments…`. It installs the packages that are
// missing. Plain JavaScript, since the machine's Node may be too old for the rest: the project's own one then runs it.
import { spawn, spawnSync } from "node:child_process";
import { existsSync, readFileSync } from "node:fs";
import * as nodeModule from "node:module";
import { delimiter, dirname, join, resolve } from "node:path";
import { fileURLToPath, pathToFileURL } from "node:url";

const root = resolve(dirname(fileURLToPath(import.meta.url)), "../..");
const packages = join(root, "node_modules");
const ownNode = join(packages, "node", "bin", process.platform === "win32" ? "node.exe" : "node");
const [script, ...scriptArguments] = process.argv.slice(2);
const neededNode = 24;
const servesHere = Number(process.versions.node.split(".")[0]) >= neededNode;

if (!isInstalled()) install();
endWithParent();
process.env.PATH = join(packages, ".bin") + delimiter + process.env.PATH;
process.env.NODE_COMPILE_CACHE ||= join(root, ".cache", "compiled");
if (servesHere) {
  process.argv.splice(1, 1);
  nodeModule.enableCompileCache(process.env.NODE_COMPILE_CACHE);
  await import(pathToFileURL(resolve(root, script)).href);
} else {
  // It ends, too, when the channel to this process does.
  const child = spawn(ownNode, [resolve(root, script), ...scriptArguments], {
    stdio: ["inherit", "inherit", "inherit", "ipc"],
  });
  child.on("message", (message) => process.send?.(message));
  // A terminal sends its signals to all its processes, and on Windows passing them on would end the child at once.
  const end = (signal) => (signal === "SIGTERM" ? child.kill() : child.connected && child.disconnect());
  for (const event of ["disconnect", "SIGINT", "SIGTERM", "SIGHUP"]) process.on(event, end);
  child.on("exit", (status) => process.exit(status ?? 1));
}

/** npm passes a signal on to its shell only, which dies and leaves this process behind. */
function endWithParent() {
  const parent = process.ppid;
  if (!process.env.npm_lifecycle_event) return;
  setInterval(() => {
    if (process.ppid !== parent) process.kill(process.pid, "SIGTERM");
  }, 500).unref();
}

function isInstalled() {
  const wanted = packagesOf(join(root, "package-lock.json"));
  const present = packagesOf(join(packages, ".package-lock.json"));
  return (
    (servesHere || existsSync(ownNode)) &&
    Object.entries(wanted).every(([path, { version, optional }]) => {
      if (path === "" || (optional && !present[path])) return true;
      return present[path]?.version === version;
    })
  );
}

function packagesOf(lockFile) {
  return existsSync(lockFile) ? JSON.parse(readFileSync(lockFile, "utf8")).packages : {};
}

function install() {
  console.log("Installing packages…");
  // On packages that are there already, a clean install would pull them from under a running host.
  const command = existsSync(join(packages, ".package-lock.json")) ? ["install", "--no-save"] : ["ci"];
  const options = [...command, "--no-audit", "--no-fund", "--loglevel=error"];
  const npm = process.env.npm_execpath;
  const { status } = npm
    ? spawnSync(process.execPath, [npm, ...options], { cwd: root, stdio: "inherit" })
    : spawnSync("npm", options, { cwd: root, stdio: "inherit", shell: process.platform === "win32" });
  if (status !== 0) fail("The packages could not be installed; the lines above say why.");
  // The package with it is optional, as there is none for some computers.
  if (!servesHere && !existsSync(ownNode)) {
    fail(
      `Lumora needs Node.js ${neededNode} or newer. This computer has ${process.versions.node}: please install a newer one.`,
    );
  }
}

function fail(reason) {
  console.error(reason);
  process.exit(1);
}
