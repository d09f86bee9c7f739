import { mkdirSync, statSync } from "node:fs";
import { join } from "node:path";
import { DatabaseSync } from "node:sqlite";

export const storeFileName = "lumora_store.sqlite";

// "LUMO": tells our files from those of other programs.
const applicationId = 0x4c554d4f;
const formatVersion = 1;

// The row numbers of the two lists rise with every write, which gives "newest first" without an index.
const schema = `
  CREATE TABLE setting (key TEXT PRIMARY KEY, kind TEXT NOT NULL, value) WITHOUT ROWID;
  CREATE TABLE favourite (sequence INTEGER PRIMARY KEY, id TEXT NOT NULL UNIQUE, item TEXT NOT NULL);
  CREATE TABLE history (sequence INTEGER PRIMARY KEY, id TEXT NOT NULL UNIQUE, item TEXT NOT NULL);
  CREATE TABLE progress (id TEXT PRIMARY KEY, seconds INTEGER NOT NULL, ratio REAL) WITHOUT ROWID;
  PRAGMA application_id = ${applicationId};
  PRAGMA user_version = ${formatVersion};
`;

/** Opens the store file of the folder, or makes a new one. Throws on a file that isn't ours and leaves it untouched. */
export function openStoreDatabase(folder: string): DatabaseSync {
  mkdirSync(folder, { recursive: true });
  const path = join(folder, storeFileName);
  const exists = refuseForeignFile(path);
  const database = new DatabaseSync(path, { timeout: 250 });
  try {
    const keepsRoom = database.prepare("PRAGMA auto_vacuum").get()?.auto_vacuum === 0;
    // What was deleted is nobody's business any more
    database.exec("PRAGMA auto_vacuum = FULL; PRAGMA secure_delete = ON;");
    database.exec("PRAGMA journal_mode = WAL; PRAGMA synchronous = FULL;");
    if (!exists) database.exec(`BEGIN IMMEDIATE; ${schema} COMMIT;`);
    else if (keepsRoom) writeAnew(database);
    return database;
  } catch (error) {
    database.close();
    throw error;
  }
}

/** A file of an older version still holds what was deleted. On a disk without room for a second copy it stays so. */
function writeAnew(database: DatabaseSync): void {
  // Where the first one fails, its log has filled the disk
  for (const step of ["VACUUM", "PRAGMA wal_checkpoint(TRUNCATE)"]) {
    try {
      database.exec(step);
    } catch {
      // Tried again at the next start
    }
  }
}

/**
 * False when there is nothing yet. The check reads without the right to write: an ordinary connection would move
 * the write-ahead log into the file on closing.
 */
function refuseForeignFile(path: string): boolean {
  if (sizeOf(path) === 0) {
    // SQLite would throw the log of an emptied file away.
    if (sizeOf(`${path}-wal`) > 0) throw new Error("The store file has lost its content");
    return false;
  }
  const database = new DatabaseSync(path, { readOnly: true, timeout: 250 });
  try {
    const numberOf = (sql: string) => Object.values(database.prepare(sql).get() ?? {})[0];
    const id = numberOf("PRAGMA application_id");
    // Creation was cut short before its one transaction.
    if (id === 0 && numberOf("SELECT count(*) FROM sqlite_schema") === 0) return false;
    if (id !== applicationId) throw new Error("The store file belongs to another program");
    const version = Number(numberOf("PRAGMA user_version"));
    if (version > formatVersion) throw new Error(`The store file has the newer format ${version}`);
    const fault = numberOf("PRAGMA quick_check(1)");
    if (fault !== "ok") throw new Error(`The store file is damaged: ${fault}`);
    return true;
  } finally {
    database.close();
  }
}

function sizeOf(path: string): number {
  return statSync(path, { throwIfNoEntry: false })?.size ?? 0;
}
