/*
 * Fetches a package into the folder for updates and answers its path. The bytes go to a `.part`
 * file that is renamed only when it is complete, so an aborted download never leaves a file under
 * the final name. Failures reject after the partial file has been removed.
 */
import { type HttpClient, platform } from "../../platform/index.ts";
import type { AppUpdateApk } from "../../shared/app_update.ts";

interface PackageDownload {
  readonly client: HttpClient;
  readonly apk: AppUpdateApk;
  readonly versionCode: number;
  readonly signal: AbortSignal;
  /** `total` is -1 when unknown. */
  onProgress(received: number, total: number): void;
}

const receiveTimeoutMs = 120_000;
const writtenAtOnce = 1024 * 1024;

/** Answers the path of the package, which may lie there already. Packages of other versions go. */
export async function downloadPackage({ apk, versionCode, ...download }: PackageDownload): Promise<string> {
  const { files, directories } = platform();
  const folder = `${directories.temporary}/updates`;
  const target = `${folder}/lumora-${versionCode}.apk`;
  const part = `${target}.part`;
  await files.createFolder(folder);
  // This also catches a `.part` left by an earlier run, so each download starts from its first
  // byte.
  const others = (await files.list(folder)).map(({ name }) => `${folder}/${name}`).filter((path) => path !== target);
  for (const path of others) await files.remove(path).catch(() => {});
  // Only the size is compared, not the digest. Without an announced size the package is fetched
  // again.
  if (apk.size !== null && (await files.status(target))?.size === apk.size) return target;

  try {
    await fetchInto(part, { apk, ...download });
    if (apk.size !== null && (await files.status(part))?.size !== apk.size) throw new Error("Descarga incompleta");
    await files.rename(part, target);
    return target;
  } catch (error) {
    await files.remove(part).catch(() => {});
    throw error;
  }
}

async function fetchInto(path: string, { client, apk, signal, onProgress }: Omit<PackageDownload, "versionCode">) {
  const { files } = platform();
  const { status, body } = await client.request({
    url: apk.url,
    signal,
    receiveTimeoutMs,
    // A total of 0 falls back to the announced size, and without that to -1.
    onProgress: (received, total) => onProgress(received, total || apk.size || -1),
  });
  if (status !== 200) throw new Error(`The server answered with ${status}`);
  await files.write(path, "");
  let waiting: Uint8Array[] = [];
  let size = 0;
  // Pieces are gathered to spare small writes: with pieces of 400 KiB, the third reaches 1200 KiB
  // and triggers one.
  const write = async () => {
    await files.append(path, new Uint8Array(await new Blob(waiting as Uint8Array<ArrayBuffer>[]).arrayBuffer()));
    [waiting, size] = [[], 0];
  };
  for await (const piece of body) {
    signal.throwIfAborted();
    waiting.push(piece);
    size += piece.length;
    if (size >= writtenAtOnce) await write();
  }
  // Writes the rest that stayed below the limit.
  await write();
}
