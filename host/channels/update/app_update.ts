/*
 * Installs a package from a path that the page names. The bytes must match the digest in the call,
 * and the announcement must name that digest too; then they are unpacked into a folder named after
 * it, and the file `next` is pointed there. `next` is written only when the version is complete,
 * and other versions are removed after that, so a failed unpacking leaves `next` as it was. What
 * goes wrong from the announcement on is logged and answered as "failed".
 */
import { createHash } from "node:crypto";
import { access, constants, mkdir, readdir, readFile, realpath, rm, symlink, writeFile } from "node:fs/promises";
import { basename, dirname, join, relative } from "node:path";
import { unzip } from "fflate";
import type { AppUpdateCalls } from "../../../src/shared/channels/app_update.ts";
import type { Handlers } from "../../../src/shared/channels/index.ts";
import { errorText } from "../../../src/shared/log.ts";
import { moveFile } from "../../storage/move_file.ts";
import { replaceFile, unfinishedName } from "../../storage/replace_file.ts";
import { pathOfOutsideName, type ResolvePath } from "../allowed_paths.ts";
import type { ChannelOptions } from "../channel_options.ts";
import { applicationFolder, readPackageFacts } from "../package_facts.ts";
import { isVersionName, versionsFolder } from "./installed_version.ts";
import { fetchUpdateEntry } from "./update_entry.ts";

/**
 * Puts a new version beside the running one; the next start takes it. A package is a ZIP archive of the application's
 * folder.
 */
export function createAppUpdateHandlers(
  { dataDir, settings, log }: ChannelOptions,
  resolvePath: ResolvePath,
): Handlers<AppUpdateCalls> {
  const folder = versionsFolder(dataDir);
  const abi = `${process.platform}-${process.arch}`;

  /** Whoever speaks for the page can name any digest; the announcement is signed. */
  async function isAnnounced(digest: string): Promise<boolean> {
    const { updateUrl = "", updatePublicKey = "" } = settings;
    const { apks } = JSON.parse(await fetchUpdateEntry({ updateUrl, updatePublicKey }));
    // The package may be announced for this platform, such as "linux-x64", or for all. A missing
    // entry becomes the text "undefined", which equals no digest.
    return [apks?.[abi], apks?.universal].some((apk) => String(apk?.sha256).trim().toLowerCase() === digest);
  }

  return {
    info: () => ({ versionCode: readPackageFacts().versionCode, abi, installer: "" }),

    async install({ path, sha256 }) {
      const digest = String(sha256).toLowerCase();
      // Part of the digest becomes a folder's name below, so nothing but hex digits may pass.
      if (!/^[0-9a-f]{64}$/.test(digest)) return "failed";
      const file = await resolvePath(path, { notRoot: true });
      // Only an explicit false forbids updates; without the setting they are allowed.
      if (settings.updatesAllowed === false || !(await isWritable(folder))) return "needsPermission";
      // Read once: what is checked is what is unpacked.
      const archive = await readFile(file);
      if (createHash("sha256").update(archive).digest("hex") !== digest) {
        // A file with the wrong content is deleted, whereas one that fails further down stays for
        // another try.
        await rm(file, { force: true });
        return "hashMismatch";
      }
      try {
        if (!(await isAnnounced(digest))) throw new Error("it is not the one that was announced");
        // The same package gets the same folder each time, so installing it again replaces its own
        // earlier copy.
        const version = digest.slice(0, 16);
        await unpack(archive, join(folder, version));
        // Must come after the unpacking, or the next start could be sent to an incomplete version.
        await replaceFile(join(folder, "next"), version);
        await removeOthers(folder, version);
        await rm(file, { force: true });
        return "started";
      } catch (error) {
        log(`The update can't be installed: ${errorText(error)}`);
        return "failed";
      }
    },
  };
}

/** The running version stays: its page still loads its files. So does whatever isn't a version. */
async function removeOthers(folder: string, version: string): Promise<void> {
  const running = basename(applicationFolder);
  const others = (await readdir(folder)).filter((name) => isVersionName(name) && ![version, running].includes(name));
  for (const name of others) await rm(join(folder, name), { recursive: true, force: true });
}

/**
 * Creates the folder if need be, so the first update passes too. Any failure counts as not
 * writable.
 */
async function isWritable(folder: string): Promise<boolean> {
  try {
    await mkdir(folder, { recursive: true });
    await access(folder, constants.W_OK);
    return true;
  } catch {
    return false;
  }
}

async function unpack(archive: Uint8Array, target: string): Promise<void> {
  const files = await new Promise<Record<string, Uint8Array>>((resolve, reject) =>
    unzip(archive, (error, content) => (error ? reject(error) : resolve(content))),
  );
  // Checked before anything is written, so an archive of something else leaves no files behind.
  if (!Object.hasOwn(files, "package.json")) throw new Error("it holds no application");
  // Everything is written under a provisional name first, so the final name never stands for a
  // half-written folder.
  const unfinished = unfinishedName(target);
  for (const [name, content] of Object.entries(files)) {
    // Entries for folders are skipped, since each file creates the folders it needs.
    if (name.endsWith("/")) continue;
    // Names in an archive can climb: "../../../out" has to end up as `out` within this folder.
    const path = pathOfOutsideName(unfinished, name);
    await mkdir(dirname(path), { recursive: true });
    // Flushed to disk, because `next` will soon point to these files.
    await writeFile(path, content, { flush: true });
  }
  await linkPackages(unfinished, dirname(target));
  // An earlier install of the same package may have left this folder, and the move needs the name
  // free.
  await rm(target, { recursive: true, force: true });
  await moveFile(unfinished, target);
}

/** A version that needs the same packages as this one doesn't fetch them again. */
async function linkPackages(version: string, versions: string): Promise<void> {
  const lockOf = (folder: string) => readFile(join(folder, "package-lock.json"), "utf8").catch(() => null);
  // Resolved to the real place, as this folder may itself be a link made by an earlier update.
  // With versions in /data/versions, packages in /app/node_modules give "../../app/node_modules"
  // and may be linked; those in /data/versions/ab/node_modules give "ab/node_modules" and may not.
  const packages = await realpath(join(applicationFolder, "node_modules")).catch(() => null);
  // Other versions go with their packages.
  if (!packages || !relative(await realpath(versions), packages).startsWith("..")) return;
  const lock = await lockOf(version);
  // Null is tested by itself, because two missing lock files would otherwise count as equal.
  if (lock === null || lock !== (await lockOf(applicationFolder))) return;
  // The kind matters only on Windows, where a junction needs no special rights, unlike a symbolic
  // link.
  await symlink(packages, join(version, "node_modules"), "junction");
}
