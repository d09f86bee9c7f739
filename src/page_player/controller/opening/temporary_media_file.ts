import { platform } from "../../../platform/index.ts";

let lastTime = 0;

/** Answers the path. `extension` comes without the dot. */
export async function createTemporaryMediaFile(bytes: Uint8Array, extension: string | null = null): Promise<string> {
  const { directories, files } = platform();
  // Two in one millisecond are two files
  lastTime = Math.max(Date.now(), lastTime + 1);
  const ending = extension && /^[a-z0-9]+$/i.test(extension) ? extension : "temp";
  const path = `${directories.temporary}/tarvix_${lastTime}.${ending}`;
  await files.write(path, bytes);
  return path;
}
