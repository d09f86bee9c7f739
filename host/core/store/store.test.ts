/*
 * Runs the store's handlers against real files in a temporary folder. `openStore` creates a store
 * and opens it by the same request a page sends, so the tests see just the answers. Many of them
 * close the store and open it again, or go to the file with a connection of their own, to check
 * what is really on disk. `opened` collects the stores, so that they are closed before the folder
 * is removed.
 */
import { spawn, spawnSync } from "node:child_process";
import { once } from "node:events";
import { mkdtemp, readdir, readFile, rm, stat, writeFile } from "node:fs/promises";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { createInterface } from "node:readline";
import { DatabaseSync } from "node:sqlite";
import { fileURLToPath } from "node:url";
import { afterEach, beforeEach, expect, test } from "vitest";
import { type DynamicSimple, ItemBox } from "../../../src/shared/messages/index.ts";
import { jobClient } from "../testing/job_client.ts";
import { createStore, storeFileName } from "./index.ts";

let folder: string;
/**
 * A test may close its store itself; closing it again afterwards does nothing.
 */
const opened: { close(): Promise<void> }[] = [];

beforeEach(async () => {
  folder = await mkdtemp(join(tmpdir(), "lumora-store-"));
});
afterEach(async () => {
  // `splice(0)` empties the list while handing out its stores, so the next test starts with none.
  // They must be closed before the folder goes, since Windows doesn't delete files that are open.
  for (const store of opened.splice(0)) await store.close();
  await rm(folder, { recursive: true });
});

/**
 * Can be called several times in one test: each call makes a separate store on the same folder. A
 * failed opening doesn't throw but shows in `initialized`.
 */
async function openStore() {
  const store = createStore();
  opened.push(store);
  const client = jobClient(store.handlers);
  const request = { path: folder, deviceParameter: 35, fixedParameter: 70 };
  const { initialized } = await client.ask("GetResourcesReq", request, "GetResourcesResp");
  return { ...client, initialized, close: store.close };
}

/**
 * The defaults include `idProvPairsSlug: "{}"`, the value that reading fills in when the field is
 * absent, so an entry stored without it still equals a `film`.
 */
const film = (id: string, more: Partial<ItemBox> = {}) =>
  ItemBox.make({ id, title: `Film ${id}`, type: "movie", updatedAt: 1766620800000, idProvPairsSlug: "{}", ...more });

test("every write that was answered survives a killed process", async () => {
  const program = fileURLToPath(new URL("../testing/busy_store.ts", import.meta.url));
  const child = spawn(process.execPath, [program, folder], { stdio: ["ignore", "pipe", "inherit"] });
  // Waiting for the exit begins before the output is read. The event could otherwise pass
  // unnoticed during the loop, and the test would hang.
  const ended = once(child, "exit");
  const answered: number[] = [];
  // Each line is the number of one answered write. The loop ends when the child's output closes.
  for await (const line of createInterface({ input: child.stdout })) answered.push(Number(line));
  await ended;

  const { ask } = await openStore();
  const favourites = new Set((await ask("GetFavsReq", { selector: null }, "GetFavsRes")).items.map((item) => item.id));
  const lost: number[] = [];
  for (const number of answered) {
    // Odd numbers are looked up as favourites, even ones as settings: 7 must be the id of a
    // favourite, 8 the value under "key 8".
    if (number % 2 === 1) {
      if (!favourites.has(`${number}`)) lost.push(number);
      continue;
    }
    const { value } = await ask("GetDynamicRequest", { requestId: 1, key: `key ${number}` }, "GetDynamicResponse");
    if (value?.kind !== "Float" || value.value !== number) lost.push(number);
  }
  // Compared as a list, so that a failure names the lost numbers.
  expect(lost).toEqual([]);
  // Without this check a child that answered nothing would pass, as nothing could be lost.
  expect(answered).toHaveLength(3000);
});

// The pairs are chosen to be easily confused: `true` is stored as 1 like a number, 1 as a Float
// looks whole, and an empty string is neither Null nor a missing key.
test("values keep their kind when the store is opened again", async () => {
  const values: DynamicSimple[] = [
    { kind: "Int", value: -7 },
    { kind: "Float", value: 1 },
    { kind: "Float", value: 0.7 },
    { kind: "String", value: "¿Qué? 🎬" },
    { kind: "String", value: "" },
    { kind: "Bool", value: true },
    { kind: "Bool", value: false },
    { kind: "Null" },
  ];
  const first = await openStore();
  for (const [index, value] of values.entries()) {
    const request = { requestId: index, key: `${index}`, value };
    expect(await first.ask("SetDynamicRequest", request, "SetDynamicResponse")).toMatchObject({ success: true });
  }
  // The second store has to read the values from the file, with nothing left over from the first.
  await first.close();

  const { ask } = await openStore();
  for (const [index, value] of values.entries()) {
    const answer = await ask("GetDynamicRequest", { requestId: index, key: `${index}` }, "GetDynamicResponse");
    expect(answer).toEqual({ requestId: index, value, info: "", error: "" });
  }
  // A key that was never set gives a plain null, unlike a stored `{ kind: "Null" }`, and is no
  // error.
  const missing = await ask("GetDynamicRequest", { requestId: 99, key: "none" }, "GetDynamicResponse");
  expect(missing).toEqual({ requestId: 99, value: null, info: "", error: "" });
});

test("lists are newest first, and a new entry replaces the one of the same id", async () => {
  const { ask } = await openStore();
  // Fills a decimal, a whole number and maps of both text and numbers, so that each of these
  // conversions to JSON and back is exercised.
  const full = film("b", {
    voteAverage: 7.5,
    idTmdb: 550,
    dataExtra: new Map([
      ["20", "twenty"],
      ["3", "three"],
    ]),
    dataIntExtra: new Map([["views", 12]]),
  });
  // The rows get the sequences a = 1, b = 2, c = 3, then a = 4 and b = 5 as they are replaced.
  // Read downwards that is b, a, c: three entries from five writes.
  for (const item of [film("a"), film("b"), film("c"), film("a", { title: "Again" }), full]) {
    await ask("SetHistReq", { requestId: 1, item }, "HistMutationResponse");
  }
  expect((await ask("GetHistsReq", {}, "GetHistsRes")).items).toEqual([full, film("a", { title: "Again" }), film("c")]);
  expect((await ask("GetHistLengthReq", {}, "GetHistLengthResp")).count).toBe(3);
  // Favourites have a table of their own, so writes to the history don't show there.
  expect((await ask("GetFavLengthReq", {}, "GetFavLengthResp")).count).toBe(0);

  // Deleting an id that isn't there matches no row, which SQLite doesn't treat as an error.
  const unknown = await ask("DelHistReq", { requestId: 2, id: "unknown" }, "HistMutationResponse");
  expect(unknown).toEqual({ requestId: 2, success: true, error: "" });
  await ask("DelHistReq", { requestId: 3, id: "a" }, "HistMutationResponse");
  expect((await ask("GetHistsReq", {}, "GetHistsRes")).items.map((item) => item.id)).toEqual(["b", "c"]);
});

test("progress is kept by id and removed by ids", async () => {
  const { ask } = await openStore();
  for (const id of ["one", "two", "three"]) {
    await ask("SetProgReq", { requestId: 1, id, seconds: 1200, ratio: 0.5 }, "ProgMutationResponse");
  }
  // All ids go in one request. The unknown one is passed over and doesn't keep the others from
  // being removed.
  await ask("GetDelIdsProg", { requestId: 2, ids: ["one", "two", "unknown"] }, "ProgMutationResponse");
  expect((await ask("GetProgReq", { id: "one" }, "GetProgRes")).item).toBeNull();
  expect((await ask("GetProgReq", { id: "three" }, "GetProgRes")).item).toEqual({
    id: "three",
    seconds: 1200,
    ratio: 0.5,
  });
});

test("what was deleted is in no file any more, also that of an older version", async () => {
  const secret = "Nobody should read this";
  // Searches the raw bytes of every file in the folder, so the write-ahead log counts as well as
  // the database.
  const contains = async (text: string) =>
    (await Promise.all((await readdir(folder)).map((name) => readFile(join(folder, name))))).some((bytes) =>
      bytes.includes(text),
    );
  // Creates a file with the current tables, which the next lines turn into one that keeps deleted
  // content.
  await (await openStore()).close();
  const old = new DatabaseSync(join(folder, storeFileName));
  // On an existing file the changed `auto_vacuum` takes effect with the `VACUUM`. With
  // `secure_delete` off, a deleted row's bytes stay in the freed space.
  old.exec("PRAGMA auto_vacuum = NONE; VACUUM; PRAGMA secure_delete = OFF");
  old.exec(`INSERT INTO history (id, item) VALUES ('1', '${secret}'); DELETE FROM history`);
  old.close();
  // Proves that the text is still there after its deletion; otherwise the check after opening
  // would show nothing.
  expect(await contains(secret)).toBe(true);

  // Opening finds `auto_vacuum` at 0, writes the whole file anew and empties the log, which drops
  // the old bytes.
  const { ask } = await openStore();
  expect(await contains(secret)).toBe(false);
  await ask("SetHistReq", { requestId: 1, item: film("1", { title: secret }) }, "HistMutationResponse");
  // Shows that the search does find a stored title, so that its absence after clearing means
  // something.
  expect(await contains(secret)).toBe(true);
  // The answer comes after the log has been emptied, so the files can be searched at once.
  await ask("GetClearHistReq", { requestId: 2 }, "HistMutationResponse");
  expect(await contains(secret)).toBe(false);
});

// Needs `sh` and `ulimit`, which Windows doesn't have.
test.skipIf(process.platform === "win32")("an old file that has no room to be written anew fills no disk", async () => {
  await (await openStore()).close();
  const path = join(folder, storeFileName);
  const old = new DatabaseSync(path);
  old.exec("PRAGMA auto_vacuum = NONE; VACUUM");
  // One entry of 1,000,000 bytes makes the copy that `VACUUM` writes to the log large enough to
  // hit the limit.
  old.prepare("INSERT INTO history (id, item) VALUES ('1', ?)").run("film".repeat(250_000));
  old.close();

  const { size } = await stat(path);
  // The process kills itself right after opening. A normal end could close the database and tidy
  // the log, hiding what the opening left behind.
  const program = `const { openStoreDatabase } = await import(process.argv[1]); openStoreDatabase(process.argv[2]);
    process.kill(process.pid, "SIGKILL");`;
  const database = new URL("store_database.ts", import.meta.url).href;
  // `sh` takes the first argument after the script as `$0`, here the limit, and the rest as the
  // command. The limit is the file's present size in blocks of 512 bytes, rounded up: 1,024,000
  // bytes give 2000.
  const limited = ["-c", 'ulimit -f $0; exec "$@"', String(Math.ceil(size / 512))];
  spawnSync("sh", [...limited, process.execPath, "--input-type=module", "--eval", program, database, folder]);
  // The log must be there but empty: the checkpoint runs even when the `VACUUM` before it has
  // failed.
  expect((await stat(`${path}-wal`)).size).toBe(0);
});

test("entries that other versions stored stay readable", async () => {
  const first = await openStore();
  await first.ask("SetFavRequest", { requestId: 1, item: film("known") }, "FavMutationResponse");
  await first.close();
  const database = new DatabaseSync(join(folder, storeFileName));
  const add = database.prepare("INSERT INTO favourite (id, item) VALUES (?, ?)");
  // `mood` is an unknown field and is passed over; `year` holds text where a whole number belongs
  // and is read as absent. The entry itself stays.
  add.run("later", '{"id":"later","title":"Later","type":"tv","updatedAt":5,"mood":{"calm":1},"year":"soon"}');
  // This isn't valid JSON, so the row is left out of the list without costing the others.
  add.run("broken", "{");
  database.close();

  const { ask } = await openStore();
  const { items } = await ask("GetFavsReq", { selector: null }, "GetFavsRes");
  // "later" was inserted after "known", so it comes first.
  expect(items).toEqual([film("later", { title: "Later", type: "tv", updatedAt: 5 }), film("known")]);
});

// Each case gives the words for the test's name and a function that spoils a good store file in
// one way.
test.each([
  ["no database", async (path: string) => writeFile(path, "This was a store once. ".repeat(300))],
  ["cut off", async (path: string) => writeFile(path, (await readFile(path)).subarray(0, 9000))],
  ["of a newer version", async (path: string) => change(path, "PRAGMA user_version = 99")],
  ["of another program", async (path: string) => change(path, "PRAGMA application_id = 1")],
])("a file that is %s is reported and left as it is", async (_name, spoil) => {
  // Starts from a valid file with an entry, so that what `spoil` does is the one reason for the
  // refusal.
  const first = await openStore();
  await first.ask("SetFavRequest", { requestId: 1, item: film("a") }, "FavMutationResponse");
  await first.close();
  const path = join(folder, storeFileName);
  await spoil(path);
  // Taken after the spoiling, to compare with the bytes left after a failed opening, a refused
  // write, a read and a close.
  const before = await readFile(path);

  const { initialized, ask, close } = await openStore();
  expect(initialized).toBe(false);
  const write = await ask("SetFavRequest", { requestId: 2, item: film("b") }, "FavMutationResponse");
  expect(write).toEqual({ requestId: 2, success: false, error: "The store is not open" });
  // A list answer has no error field, so the failed read appears as an empty list.
  expect((await ask("GetFavsReq", { selector: null }, "GetFavsRes")).items).toEqual([]);
  await close();
  expect((await readFile(path)).equals(before)).toBe(true);
  // Nothing may be put beside the store under another name, such as a copy. Names that begin with
  // the store's own, like its log, are allowed.
  expect((await readdir(folder)).filter((name) => !name.startsWith(storeFileName))).toEqual([]);
});

test("a write that can't be stored is answered with its reason", async () => {
  const { ask } = await openStore();
  const other = new DatabaseSync(join(folder, storeFileName));
  // Holds the write lock from a second connection. The store's own `BEGIN IMMEDIATE` then gives up
  // after its timeout of 250 ms, and the write is answered with SQLite's text.
  other.exec("BEGIN IMMEDIATE");
  const request = { requestId: 4, id: "a", seconds: 1, ratio: 0.1 };
  const refused = await ask("SetProgReq", request, "ProgMutationResponse");
  expect(refused).toEqual({ requestId: 4, success: false, error: "database is locked" });
  other.exec("ROLLBACK");
  other.close();
  // The same store accepts the same request once the lock is gone, so the refusal left no
  // half-begun transaction behind.
  expect(await ask("SetProgReq", request, "ProgMutationResponse")).toMatchObject({ success: true });
});

/**
 * A function declaration is hoisted, so the table of cases above can use it. Closing the only
 * connection moves the log into the file, so the bytes read next contain the change.
 */
function change(path: string, sql: string): void {
  const database = new DatabaseSync(path);
  database.exec(sql);
  database.close();
}
