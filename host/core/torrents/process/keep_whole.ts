/*
 * Opens copies of the wanted files, checks the space, asks the shared torrent for what is missing
 * and waits for each copy to be finished. Beside that, a loop reports progress and checks files
 * and space again about every second. The first failure is reported with its file and aborts the
 * signal `either`, which ends the waiting for the other files as well. However it ends, the wish
 * for pieces is withdrawn.
 */
import { setTimeout as pause } from "node:timers/promises";
import { errorText } from "../../../../src/shared/log.ts";
import { freeSpaceAt } from "../../../storage/free_space.ts";
import type { DownloadTurns } from "../../../web/download_turns.ts";
import type { SharedTorrent } from "./shared_torrent.ts";
import type { TorrentFile } from "./torrent_contents.ts";
import type { WholeCopy } from "./whole_copy.ts";

export interface CopyReport {
  readonly file: TorrentFile;
  /** "insufficientSpace": the bytes are those available and required. */
  readonly state: string;
  readonly downloadedBytes: number;
  readonly totalBytes: number;
  readonly path: string;
}

export interface WantedCopies {
  readonly files: readonly TorrentFile[];
  /** They keep the paths that they have in the torrent. */
  readonly folder: string;
  /** Bytes to leave on the device. */
  readonly minFreeSpace: number;
  readonly signal: AbortSignal;
  /** Without them it waits for no film. */
  readonly turns?: DownloadTurns;
  report(report: CopyReport): void;
}

/** It was reported with its file. */
export class ReportedFailure extends Error {}

const reportMs = 1000;

/** Fetches files whole. Ends when all of them are; fails with a `ReportedFailure` when one can't be. */
export async function keepWhole(
  shared: SharedTorrent,
  { files, folder, minFreeSpace, signal, turns, report }: WantedCopies,
) {
  // Stands for this call in `want`, so that the cleanup can replace its wishes with an empty list.
  const owner = {};
  const failed = new AbortController();
  const either = AbortSignal.any([signal, failed.signal, shared.failed]);
  const copies = new Map<TorrentFile, WholeCopy>();

  const fail = (file: TorrentFile, state: string, bytes: readonly [number, number]) => {
    // The abort below also aborts `either`, so only the first failure is reported, and none after
    // the caller has cancelled.
    if (either.aborted) return;
    const path = copies.get(file)?.path ?? "";
    report({ file, state, downloadedBytes: bytes[0], totalBytes: bytes[1], path });
    failed.abort(new ReportedFailure(state));
  };
  const failWith = async (file: TorrentFile, error: Error) => {
    const { code } = error as NodeJS.ErrnoException;
    if (code === "ENOSPC" || code === "EDQUOT") {
      const free = await freeSpaceAt(folder).catch(() => 0);
      fail(file, "insufficientSpace", [free, missingBytes() + minFreeSpace]);
    } else fail(file, `failed: ${errorText(error)}`, [copies.get(file)?.heldBytes ?? 0, file.length]);
  };
  // Of all files together: with lengths 700 and 300, of which 200 and 0 are held, 800 are missing.
  // A file without an opened copy counts in full.
  const missingBytes = () => files.reduce((sum, file) => sum + file.length - (copies.get(file)?.heldBytes ?? 0), 0);

  const checkSpace = async () => {
    const missing = missingBytes();
    // Space is short for all files together, but a report needs one file: the first that isn't
    // whole.
    const file = files.find((each) => !copies.get(each)?.isWhole);
    if (!file) return;
    const free = await freeSpaceAt(folder);
    // With 1000 free, 300 to leave and 800 missing, only 700 may be used, so it fails and reports
    // 1000 available and 1100 required.
    if (free - minFreeSpace < missing) fail(file, "insufficientSpace", [free, missing + minFreeSpace]);
  };

  const follow = async (file: TorrentFile, copy: WholeCopy) => {
    for (let index = copy.pieces.from; !copy.isWhole && index <= copy.pieces.to; index++) {
      await shared.arrivalIn(copy, index, either);
    }
    const path = await copy.finish();
    report({ file, state: "complete", downloadedBytes: file.length, totalBytes: file.length, path });
  };
  const watch = async (unfinished: ReadonlySet<TorrentFile>) => {
    while (!either.aborted && unfinished.size > 0) {
      for (const file of unfinished) {
        const copy = copies.get(file)!;
        await copy.checkPresence().catch((error) => failWith(file, error));
        // Looked at after the wait, in which the copy may have become whole. Its next report is
        // then left to `follow`.
        if (either.aborted || copy.isWhole) continue;
        const { path, heldBytes: downloadedBytes } = copy;
        report({ file, state: stateOf(turns), downloadedBytes, totalBytes: file.length, path });
      }
      // A folder that went away is noticed above, in the next round.
      await checkSpace().catch(() => {});
      // An abort cuts the pause short, so that the cleanup needn't wait for the rest of the
      // second.
      await pause(reportMs, null, { signal: either }).catch(() => {});
    }
  };

  let watching: Promise<void> | null = null;
  let stopHearing = () => {};
  try {
    let opened: WholeCopy[];
    try {
      opened = await shared.openCopies(files, folder, failWith);
    } catch (error) {
      // No copy is known yet, so the first file stands for all. If `openCopies` has already
      // reported a failure through its callback, this adds no second report.
      await failWith(files[0]!, error as Error);
      throw error;
    }
    for (const [index, file] of files.entries()) copies.set(file, opened[index]!);
    either.throwIfAborted();
    await checkSpace();
    // `checkSpace` only reports and aborts; this turns the abort into an error before anything is
    // asked for.
    either.throwIfAborted();
    const missing = opened.filter((copy) => !copy.isWhole);
    const fetchOrWait = () => {
      // While the turns make it wait, the wish is empty. Each change of turns runs this again,
      // which brings the missing pieces back.
      const wanted = turns?.waitsFor ? [] : missing;
      shared.fetching.want(
        owner,
        wanted.map(({ pieces }) => ({ ...pieces, priority: 0 })),
      );
    };
    fetchOrWait();
    stopHearing = turns?.onChange(fetchOrWait) ?? stopHearing;
    // Shared with the loop in `watch`, which ends when the last file has been taken out.
    const unfinished = new Set(files);
    watching = watch(unfinished);
    await Promise.all(
      [...copies].map(async ([file, copy]) => {
        // Once aborted, the waits of the other files fail too, and that is no failure of their
        // own.
        await follow(file, copy).catch((error) => {
          if (!either.aborted) return failWith(file, error);
        });
        unfinished.delete(file);
      }),
    );
    // Failures were caught per file above, so `Promise.all` doesn't reject for them; this does.
    either.throwIfAborted();
  } finally {
    // Later failures of a shared copy are of no interest here.
    failed.abort();
    // Before the wish is emptied, as a change of turns could otherwise set it again.
    stopHearing();
    shared.fetching.want(owner, []);
    await watching?.catch(() => {});
  }
}

function stateOf(turns: DownloadTurns | undefined): string {
  if (!turns?.waitsFor) return "downloading";
  return turns.waitsFor === "player" ? "waitingForPlayer" : "waitingForConnection";
}
