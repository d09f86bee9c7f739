/*
 * Answers the page's file calls. Every path goes through resolvePath first, and only the path that
 * it gives is touched. Writes and appends wait for earlier ones of the same path, while the other
 * calls run at once. Errors that carry a file system code leave through withFileErrors, which
 * gives them the codes that callers know.
 */
import type { Stats } from "node:fs";
import { constants, copyFile, lstat, mkdir, open, readdir, rm, utimes } from "node:fs/promises";
import { join } from "node:path";
import { type FileCalls, largestFilePart } from "../../src/shared/channels/files.ts";
import type { Handlers } from "../../src/shared/channels/index.ts";
import { PlatformError } from "../../src/shared/host_protocol/index.ts";
import { ParallelLimits } from "../../src/shared/parallel_limit.ts";
import { moveFile } from "../storage/move_file.ts";
import { replaceFile } from "../storage/replace_file.ts";
import type { ResolvePath } from "./allowed_paths.ts";
import { withRefusals } from "./refusals.ts";

export function createFileHandlers(resolvePath: ResolvePath): Handlers<FileCalls> {
  // Changes of one file happen in the order in which they were asked for, also when nobody waited between them.
  const changes = new ParallelLimits(1);
  return withFileErrors<FileCalls>({
    async status({ path }) {
      const status = await lstat(await resolvePath(path, { lastMayBeLink: true })).catch(nothingThere);
      return status && describe(status);
    },
    async list({ path }) {
      const folder = await resolvePath(path);
      const entries = await Promise.all(
        (await readdir(folder)).map(async (name) => {
          // An entry that vanished since the folder was read gives null and is left out, so the
          // rest can still be listed.
          const status = await lstat(join(folder, name)).catch(nothingThere);
          return status && { name, ...describe(status) };
        }),
      );
      return entries.filter((entry) => entry !== null);
    },
    async read({ path, start, end }) {
      const file = await open(await resolvePath(path), constants.O_RDONLY | noFollow);
      try {
        const status = await file.stat();
        if (!status.isFile()) throw new PlatformError("not_a_file");
        // One call gives at most largestFilePart bytes. For a file of 6 bytes, start 2 and end 4
        // give a length of 2; a start behind the end of the file gives 0 and so an empty answer.
        const length = Math.max(0, Math.min(end, status.size, start + largestFilePart) - start);
        const { buffer, bytesRead } = await file.read(new Uint8Array(length), 0, length, start);
        // The file may have become shorter since its size was asked, so only the bytes that were
        // really read count.
        return buffer.subarray(0, bytesRead);
      } finally {
        await file.close();
      }
    },
    async write({ path, content, flush }) {
      // The path is resolved when its turn comes, so the check sees what earlier changes left
      // behind.
      await changes.run(path, async () => replaceFile(await resolvePath(path, { notRoot: true }), content, flush));
    },
    async append({ path, content, flush }) {
      await changes.run(path, async () => {
        const target = await resolvePath(path, { notRoot: true });
        // O_APPEND adds at the end as it is at the moment of writing. A missing file is made, for
        // its owner alone.
        const file = await open(target, constants.O_WRONLY | constants.O_APPEND | constants.O_CREAT | noFollow, 0o600);
        try {
          await file.writeFile(content);
          if (flush) await file.sync();
        } finally {
          await file.close();
        }
      });
    },
    async createFolder({ path }) {
      await mkdir(await resolvePath(path), { recursive: true });
    },
    async rename({ from, to }) {
      // A link is moved itself, not what it leads to.
      const use = { lastMayBeLink: true, notRoot: true };
      await moveFile(await resolvePath(from, use), await resolvePath(to, use));
    },
    async copy({ from, to }) {
      await copyFile(await resolvePath(from), await resolvePath(to, { notRoot: true }));
    },
    async remove({ path }) {
      // With force, a path that is already gone counts as removed.
      await rm(await resolvePath(path, { lastMayBeLink: true, notRoot: true }), { recursive: true, force: true });
    },
    async setModified({ path, timeMs }) {
      await utimes(await resolvePath(path), new Date(timeMs), new Date(timeMs));
    },
  });
}

/** A link that took the file's place after the check is not followed either; Windows has no such flag. */
const noFollow = constants.O_NOFOLLOW ?? 0;

/**
 * ELOOP comes from opening a link with noFollow, hence the same code as for a path that leads
 * outside. Codes that aren't listed go out in lower case: EBUSY becomes ebusy.
 */
const codes: Record<string, string> = {
  ENOENT: "not_found",
  ENOTDIR: "not_found",
  EEXIST: "exists",
  ENOTEMPTY: "exists",
  ELOOP: "forbidden",
  EACCES: "denied",
  EPERM: "denied",
  EROFS: "denied",
  ENOSPC: "no_space",
  EDQUOT: "no_space",
};

/** Failures of the file system become refusals that callers can tell apart. */
export function withFileErrors<Contract>(handlers: Handlers<Contract>): Handlers<Contract> {
  return withRefusals(handlers, (error) => {
    const { code } = error as NodeJS.ErrnoException;
    // A PlatformError is already a refusal and keeps its code and message. An error without a code
    // in text didn't come from the file system and passes unchanged.
    if (error instanceof PlatformError || typeof code !== "string") return error;
    return new PlatformError(codes[code] ?? code.toLowerCase(), (error as Error).message);
  });
}

function nothingThere(error: NodeJS.ErrnoException): null {
  // ENOTDIR means that a part of the path is a file, so nothing can lie below it. Other failures,
  // such as a missing permission, must not look like absence.
  if (error.code === "ENOENT" || error.code === "ENOTDIR") return null;
  throw error;
}

function describe(status: Stats) {
  const kind = status.isFile() ? "file" : status.isDirectory() ? "folder" : status.isSymbolicLink() ? "link" : "other";
  return { kind, size: status.size, modifiedMs: Math.round(status.mtimeMs) } as const;
}
