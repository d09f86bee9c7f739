import { truncateSync } from "node:fs";
import { DatabaseSync } from "node:sqlite";

/**
 * Holds a lock until the answered function is called. It is a database's, which the system lifts when the process dies
 * in whatever way. Null when another process holds it for longer than the patience; this process stands still meanwhile.
 */
export function takeLock(path: string, patienceMs = 0): (() => void) | null {
  const lock = new DatabaseSync(path);
  try {
    lock.exec(`PRAGMA busy_timeout = ${patienceMs}; BEGIN EXCLUSIVE`);
    return () => lock.close();
  } catch (error) {
    lock.close();
    if (isBusy(error)) return null;
    if (!isDamaged(error)) throw error;
    // It holds nothing; emptied in its place it keeps whatever locks it has.
    truncateSync(path);
    return takeLock(path, patienceMs);
  }
}

/** Looks without taking it. */
export function isLocked(path: string): boolean {
  try {
    const lock = new DatabaseSync(path, { readOnly: true });
    try {
      lock.exec("PRAGMA busy_timeout = 0; SELECT * FROM sqlite_schema");
      return false;
    } catch (error) {
      return isBusy(error);
    } finally {
      lock.close();
    }
  } catch {
    return false;
  }
}

function isBusy(error: unknown): boolean {
  return (error as { errcode?: number }).errcode === 5;
}

function isDamaged(error: unknown): boolean {
  return [11, 26].includes((error as { errcode?: number }).errcode ?? 0);
}
