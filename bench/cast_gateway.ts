/*
 * Measures a long download through the cast gateway and is at the same time the program that
 * serves it. `run` passes its own file name as `program`; started as a program, the module exposes
 * the file from its first argument and hands the URL to `serveFromHere`.
 */
import { mkdtemp, rm } from "node:fs/promises";
import { tmpdir } from "node:os";
import { dirname, join } from "node:path";
import { exposedFile, lanAddress, startGateway } from "../host/core/cast_gateway/testing/running_gateway.ts";
import { measureLongDownload, serveFromHere } from "./long_download.ts";
import type { Measurement } from "./measurement.ts";

/** What a receiver gets of a local file. */
export async function run(): Promise<Measurement[]> {
  const folder = await mkdtemp(join(tmpdir(), "lumora-bench-"));
  try {
    const server = { program: import.meta.filename, subject: (file: string) => file, listenAddress: lanAddress };
    return await measureLongDownload("cast gateway", folder, server);
  } finally {
    await rm(folder, { recursive: true });
  }
}

if (import.meta.main) {
  const file = process.argv[2]!;
  serveFromHere((await startGateway(dirname(file)).command("expose", exposedFile(file))).url);
}
