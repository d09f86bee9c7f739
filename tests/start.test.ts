import { spawn } from "node:child_process";
import { once } from "node:events";
import { mkdtemp, rm } from "node:fs/promises";
import { createServer } from "node:net";
import { tmpdir } from "node:os";
import { join, resolve } from "node:path";
import { afterAll, beforeAll, expect, test } from "vitest";

const script = resolve(import.meta.dirname, "../host/start/start.ts");
let folder: string;

beforeAll(async () => {
  folder = await mkdtemp(join(tmpdir(), "lumora-test-"));
});
afterAll(() => rm(folder, { recursive: true, force: true }));

function start(...options: string[]) {
  const env = { ...process.env, LUMORA_DOWNLOAD_FOLDER: join(folder, "downloads") };
  const child = spawn(process.execPath, [script, "--no-open", "--data", folder, ...options], { stdio: "pipe", env });
  let output = "";
  for (const stream of [child.stdout, child.stderr]) stream.on("data", (text) => (output += text));
  const ended = once(child, "exit").then(([status]) => status as number | null);
  return { child, ended, output: () => output };
}

test("a host that runs is used again; one that was killed is not in the way", async () => {
  const first = start("--port", "0");
  await expect.poll(first.output, { timeout: 30_000 }).toMatch(/http:\S+key=\S+/);
  const again = start("--port", "0");
  expect(await again.ended).toBe(0);
  expect(again.output()).toBe(first.output());

  first.child.kill("SIGKILL");
  await first.ended;
  const next = start("--port", "0");
  await expect.poll(next.output, { timeout: 30_000 }).toMatch(/http:\S+key=\S+/);
  next.child.kill("SIGTERM");
  expect(await next.ended).toBe(0);
});

test("a port that another program uses is named", async () => {
  const other = createServer().listen(0, "127.0.0.1");
  await once(other, "listening");
  const { port } = other.address() as { port: number };
  const refused = start("--port", String(port));
  expect(await refused.ended).toBe(1);
  expect(refused.output()).toContain(`Another program uses port ${port}.`);
  other.close();
});
