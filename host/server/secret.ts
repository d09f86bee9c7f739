import { createHmac, randomBytes, timingSafeEqual } from "node:crypto";
import { readFileSync } from "node:fs";
import { join } from "node:path";
import { replaceFile } from "../storage/replace_file.ts";

const codeLifeMs = 60_000;

/**
 * The data folder's secret; made on first use, so that a page stays let in across restarts. One that was not written
 * whole, as on a full disk, is made anew.
 */
export async function secretOf(dataFolder: string): Promise<string> {
  const path = join(dataFolder, "host", "secret");
  const kept = readKept(path);
  if (kept.length >= 32) return kept;
  const secret = randomBytes(32).toString("base64url");
  await replaceFile(path, secret);
  return secret;
}

function readKept(path: string): string {
  try {
    return readFileSync(path, "utf8").trim();
  } catch (error) {
    if ((error as NodeJS.ErrnoException).code !== "ENOENT") throw error;
    return "";
  }
}

/** What a browser keeps for good. Neither opens an address, and neither is of use without the other. */
export function keptKeys(secret: string): { readonly cookie: string; readonly page: string } {
  return { cookie: derived(secret, "cookie"), page: derived(secret, "page") };
}

/** A key that opens the application for a minute, for places that may be left lying about. */
export function passingKey(secret: string, now = Date.now()): string {
  const until = String(now + codeLifeMs);
  return `${until}.${derived(secret, until)}`;
}

export function keyOpens(secret: string, key: string, now = Date.now()): boolean {
  if (sameText(key, secret)) return true;
  const until = Number(key.split(".")[0]);
  return until > now && sameText(key, passingKey(secret, until - codeLifeMs));
}

export function sameText(a: string, b: string): boolean {
  const [left, right] = [Buffer.from(a), Buffer.from(b)];
  return left.length === right.length && timingSafeEqual(left, right);
}

function derived(secret: string, purpose: string): string {
  return createHmac("sha256", secret).update(purpose).digest("base64url");
}
