import { createHash } from "node:crypto";
import { createReadStream } from "node:fs";
import { access, constants, mkdir, readdir, readFile, rename, rm, writeFile } from "node:fs/promises";
import { basename, dirname, join } from "node:path";
import { pipeline } from "node:stream/promises";
import { unzip } from "fflate";
import type { AppUpdateCalls } from "../../../src/shared/channels/app_update.ts";
import type { Handlers } from "../../../src/shared/channels/index.ts";
import { errorText } from "../../../src/shared/log.ts";
import { replaceFile } from "../../storage/replace_file.ts";
import { pathOfOutsideName, type ResolvePath } from "../allowed_paths.ts";
import type { ChannelOptions } from "../channel_options.ts";
import { applicationFolder, readPackageFacts } from "../package_facts.ts";
import { versionsFolder } from "./installed_version.ts";

/**
 * Puts a new version beside the running one; the next start takes it. A package is a ZIP archive of the application's
 * folder.
 */
export function createAppUpdateHandlers(
  { dataDir, settings, log }: ChannelOptions,
  resolvePath: ResolvePath,
): Handlers<AppUpdateCalls> {
  const folder = versionsFolder(dataDir);
  return {
    info: () => ({
      versionCode: readPackageFacts().versionCode,
      abi: `${process.platform}-${process.arch}`,
      installer: "",
    }),

    async install({ path, sha256 }) {
      // Without a digest nobody vouches for the package.
      if (!/^[0-9a-f]{64}$/i.test(sha256 ?? "")) return "failed";
      const file = await resolvePath(path, { notRoot: true });
      if (settings.updatesAllowed === false || !(await isWritable(folder))) return "needsPermission";
      if ((await digestOf(file)) !== sha256!.toLowerCase()) {
        await rm(file, { force: true });
        return "hashMismatch";
      }
      try {
        const version = sha256!.toLowerCase().slice(0, 16);
        await unpack(file, join(folder, version));
        await replaceFile(join(folder, "next"), version);
        await removeOthers(folder, version);
        return "started";
      } catch (error) {
        log(`The update could not be unpacked: ${errorText(error)}`);
        return "failed";
      }
    },
  };
}

/** The running version stays: its page still loads its files. */
async function removeOthers(folder: string, version: string): Promise<void> {
  const running = basename(applicationFolder);
  const others = (await readdir(folder)).filter((name) => !["next", version, running].includes(name));
  for (const name of others) await rm(join(folder, name), { recursive: true, force: true });
}

async function isWritable(folder: string): Promise<boolean> {
  try {
    await mkdir(folder, { recursive: true });
    await access(folder, constants.W_OK);
    return true;
  } catch {
    return false;
  }
}

async function digestOf(path: string): Promise<string> {
  const hash = createHash("sha256");
  await pipeline(createReadStream(path), hash);
  return hash.digest("hex");
}

async function unpack(archive: string, target: string): Promise<void> {
  const bytes = await readFile(archive);
  const files = await new Promise<Record<string, Uint8Array>>((resolve, reject) =>
    unzip(bytes, (error, content) => (error ? reject(error) : resolve(content))),
  );
  if (!Object.hasOwn(files, "package.json")) throw new Error("it holds no application");
  const unfinished = `${target}.new`;
  await rm(unfinished, { recursive: true, force: true });
  for (const [name, content] of Object.entries(files)) {
    if (name.endsWith("/")) continue;
    const path = pathOfOutsideName(unfinished, name);
    await mkdir(dirname(path), { recursive: true });
    await writeFile(path, content, { flush: true });
  }
  await rm(target, { recursive: true, force: true });
  await rename(unfinished, target);
}
