/*
 * Checks how a torrent source becomes an identity, a storage key, a magnet link or a downloaded
 * file, and how a partial download is named. Expected hashes are computed from the same small
 * bencoded text that is written to disk or served over HTTP. One test platform serves the whole
 * run: it is set before the first test, because the storage keys and downloads go through it.
 */
import { createHash } from "node:crypto";
import { mkdir, writeFile } from "node:fs/promises";
import { createServer } from "node:http";
import type { AddressInfo } from "node:net";
import { afterAll, beforeAll, expect, test } from "vitest";
import { setPlatform } from "../../platform/index.ts";
import { createTestPlatform, type TestPlatform } from "../../platform/testing/index.ts";
import { findInfoSpan } from "../../shared/bencode.ts";
import { setLogSink } from "../../shared/log.ts";
import { partialDownloadName } from "./complete_copy.ts";
import { buildMagnetLink, magnetIdentity, resolveRemoteTorrentFile, torrentStorageKey } from "./torrent_sources.ts";

/**
 * A dictionary with length 5 and name "a". The SHA-1 covers exactly these bytes, so the `announce`
 * beside them in `torrent` has no part in the key.
 */
const info = "d6:lengthi5e4:name1:ae";
const torrent = `d8:announce3:abc4:info${info}e`;
const hash = (algorithm: string, text: string) => createHash(algorithm).update(text).digest("hex");

let started: TestPlatform;
beforeAll(async () => {
  started = await createTestPlatform();
  setPlatform(started.platform);
  setLogSink(null);
});
afterAll(async () => {
  setPlatform(null);
  await started.close();
});

// An integer such as `i12e` is returned too, even with text after the outer dictionary. A missing
// key, the malformed length `3x:`, a cut dictionary and 9999 nested lists give null rather than an
// exception.
test.each([
  [torrent, info],
  ["d4:infoi12eetrailing", "i12e"],
  ["d1:ai1ee", null],
  ["d4:info3x:abce", null],
  ["d4:infod1:a", null],
  [`d4:info${"l".repeat(9999)}${"e".repeat(9999)}e`, null],
  ["<html>", null],
  ["", null],
])("the description in a .torrent file is found: %.30s", (text, expected) => {
  const span = findInfoSpan(Buffer.from(text));
  // The span counts bytes; it fits the string because these inputs are ASCII.
  expect(span && text.slice(...span)).toBe(expected);
});

test.each([
  ["magnet:?dn=x&xt=urn:btih:ABC123", "btih_abc123"],
  ["magnet:?xt=URN:BTIH:ABC", "btih_abc"],
  ["magnet:?XT=urn:btih:abc", null],
  ["magnet:?xt=urn:other:abc&xt=urn:btih:def", "btih_def"],
  ["/a/file.torrent", null],
])("the identity of %s is %s", (source, identity) => expect(magnetIdentity(source)).toBe(identity));

test("a file is known by its description, else by its content, and anything else by its text", async () => {
  const { temporary } = started.platform.directories;
  await writeFile(`${temporary}/a b.torrent`, torrent);
  await writeFile(`${temporary}/none.torrent`, "<html>");
  const key = `btih_${hash("sha1", info)}`;
  expect(await torrentStorageKey(`${temporary}/a b.torrent`)).toBe(key);
  expect(await torrentStorageKey(`file://${temporary}/a%20b.torrent`)).toBe(key);
  expect(await torrentStorageKey(`${temporary}/none.torrent`)).toBe(`torrent_${hash("sha256", "<html>")}`);
  // Without an `xt` and without a file of that name, the trimmed text is hashed, so the outer
  // spaces do not count.
  expect(await torrentStorageKey(" magnet:?dn=x ")).toBe(`source_${hash("sha256", "magnet:?dn=x")}`);
  // The space becomes `+`, while `~` stays and `*` is escaped, the reverse of what URLSearchParams
  // does with those two.
  expect(await buildMagnetLink(`${temporary}/a b.torrent`, "ñ b~*")).toBe(
    `magnet:?xt=urn%3Abtih%3A${hash("sha1", info)}&dn=%C3%B1+b~%2A`,
  );
  await expect(buildMagnetLink(`${temporary}/none.torrent`, "")).rejects.toThrow("info hash is not available");
});

test("a .torrent file from the web is fetched once, and only a real one is kept", async () => {
  let asked = 0;
  const server = createServer((request, response) => {
    asked++;
    if (request.url === "/gone") response.writeHead(404);
    response.end(request.url === "/page" ? "<html>" : torrent);
  });
  await new Promise<void>((listening) => server.listen(0, "127.0.0.1", listening));
  const origin = `http://127.0.0.1:${(server.address() as AddressInfo).port}`;
  const options = { storageKey: "source_x", initialBuffer: 1, timeoutMs: 0 };
  const root = `${started.platform.directories.cache}/tarvix_torrents_v3`;
  await mkdir(root, { recursive: true });
  // A kept file that is no torrent must be replaced, not returned.
  await writeFile(`${root}/metadata_source_x.torrent`, "<html>");
  const path = await resolveRemoteTorrentFile(`${origin}/file`, options);
  expect(path).toBe(`${root}/metadata_source_x.torrent`);
  // `asked` is read after the await beside it, so 1 proves that the second call sent no request.
  expect([await resolveRemoteTorrentFile(`${origin}/file`, options), asked]).toEqual([path, 1]);
  // A key of its own, since the file kept under `source_x` would answer without a request.
  const other = { ...options, storageKey: "source_y" };
  await expect(resolveRemoteTorrentFile(`${origin}/gone`, other)).rejects.toThrow("returned HTTP 404");
  await expect(resolveRemoteTorrentFile(`${origin}/page`, other)).rejects.toThrow("valid bencoded torrent file");
  expect(await resolveRemoteTorrentFile("magnet:?x", other)).toBe("magnet:?x");
  server.close();
});

// The mark goes before the last extension; a leading or a final dot starts none.
test.each([
  ["Movie.mkv", "Movie_incompleted.mkv"],
  [".hidden", ".hidden_incompleted"],
  ["Movie.", "Movie._incompleted"],
  [" ", "torrent_incompleted.part"],
])("%j is called %j while it arrives", (name, partial) => expect(partialDownloadName(name)).toBe(partial));
