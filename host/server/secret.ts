import { createHmac, randomBytes, timingSafeEqual } from "node:crypto";
import { mkdirSync, readFileSync, writeFileSync } from "node:fs";
import { join } from "node:path";

const codeLifeMs = 60_000;

/** The data folder's secret; made on first use, so that a page stays let in across restarts. */
export function secretOf(dataFolder: string): string {
  const folder = join(dataFolder, "host");
  const path = join(folder, "secret");
  mkdirSync(folder, { recursive: true, mode: 0o700 });
  try {
    writeFileSync(path, randomBytes(32).toString("base64url"), { flag: "wx", mode: 0o600 });
  } catch (error) {
    if ((error as NodeJS.ErrnoException).code !== "EEXIST") throw error;
  }
  const secret = readFileSync(path, "utf8").trim();
  if (secret.length < 32) throw new Error(`${path} is damaged. Delete it and start again.`);
  return secret;
}

/** A key that opens the application for a minute: other users of the machine can see a browser's command line. */
export function passingKey(secret: string, now = Date.now()): string {
  const until = String(now + codeLifeMs);
  return `${until}.${createHmac("sha256", secret).update(until).digest("base64url")}`;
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
