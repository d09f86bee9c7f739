/*
 * Checks the import rules of the repository by reading its sources as text. The imports and the
 * level tables of docs/architecture.md are gathered once, when the module loads, and the tests
 * only search them. Folders with a table must import downwards, those without one must not import
 * in circles, and page and host may meet only in src/shared. Every test expects an empty list, so
 * a failure prints the imports at fault.
 */
import { globSync, readFileSync } from "node:fs";
import { dirname, join, relative, resolve, sep } from "node:path";
import { expect, test } from "vitest";

const root = resolve(import.meta.dirname, "..");

interface Import {
  readonly from: string;
  readonly to: string;
}

/** The levels of a folder's folders, by their path in it. Those with the same number don't need each other. */
type Levels = ReadonlyMap<string, number>;

/**
 * Separators become "/" before the filter, which, like all later checks of paths, counts on them.
 * Tests and testing folders are left out and may import from anywhere.
 */
const imports = ["src", "host"].flatMap((folder) =>
  globSync(`${folder}/**/*.{ts,tsx,mjs,css}`, { cwd: root })
    .map((file) => file.replaceAll(sep, "/"))
    .filter((file) => !/\.test\.tsx?$|\/testing\//.test(file))
    .flatMap(importsOf),
);
const tables = tablesOf(readFileSync(join(root, "docs/architecture.md"), "utf8"));

test("each folder imports only from those below it", () => {
  expect([...tables].flatMap(([folder, levels]) => importsUpwards(folder, levels))).toEqual([]);
});

// Folders with a table are skipped, as levels that must fall with each import leave no room for a
// circle.
test("no folders beside each other import in a circle", () => {
  const parents = new Set(imports.flatMap(({ from }) => foldersAbove(from)));
  expect([...parents].filter((folder) => !tables.has(folder)).flatMap(circleIn)).toEqual([]);
});

test("page and host share one folder only", () => {
  const strange = ({ from, to }: Import) =>
    from.startsWith("host/") ? to.startsWith("src/") && !to.startsWith("src/shared/") : to.startsWith("host/");
  expect(imports.filter(strange)).toEqual([]);
});

function importsOf(from: string): Import[] {
  const text = readFileSync(join(root, from), "utf8");
  // Takes only relative paths in double quotes, so packages are passed over. A path ends before
  // "?", which drops a query from the file name.
  const paths = text.matchAll(/(?:\bfrom|\bimport|\bimport\(|\bmodule)\s*"(\.{1,2}\/[^"\n?]*)/g);
  return [...paths].map(([, path]) => ({
    from,
    to: relative(root, resolve(root, dirname(from), path!)).replaceAll(sep, "/"),
  }));
}

/** Each table below a line such as "In `src/`:" has rows "| 3 | `folder` | what it holds |", the highest level first. */
function tablesOf(text: string): Map<string, Levels> {
  const sections = text.matchAll(/^In `(.+?)\/`.*:\n\n((?:\|.*\n)+)/gm);
  return new Map(
    [...sections].map(([, folder, rows]) => [
      folder!,
      new Map([...rows!.matchAll(/^\| (\d+) \| `(.+?)` \|/gm)].map(([, level, name]) => [name!, Number(level)])),
    ]),
  );
}

function importsUpwards(folder: string, levels: Levels): string[] {
  const rowOf = (file: string) => {
    const inside = file.slice(folder.length + 1);
    // A file in no listed folder falls back to its own folder. That is "." for one that lies
    // loose, and otherwise a name that gets reported as having no row.
    return [...levels.keys()].find((name) => inside.startsWith(`${name}/`)) ?? dirname(inside);
  };
  // A set, since many imports can run into the same missing row.
  const faults = new Set<string>();
  for (const { from, to } of imports) {
    if (!from.startsWith(`${folder}/`) || !to.startsWith(`${folder}/`)) continue;
    const [importer, imported] = [rowOf(from), rowOf(to)];
    for (const name of [importer, imported]) {
      if (name !== "." && !levels.has(name)) faults.add(`${folder}/${name} has no row in docs/architecture.md`);
    }
    // Level 3 may import from 2, but 2 from neither 3 nor another 2. Loose files have no level,
    // and a comparison with undefined is false, so they pass.
    if (importer !== imported && levels.get(importer)! <= levels.get(imported)!) faults.add(`${from} imports ${to}`);
  }
  return [...faults];
}

/** The imports of one circle, or none. */
function circleIn(folder: string): string[] {
  // Importer, then imported, then one import that proves the link. A later one replaces it, as one
  // is enough to show.
  const between = new Map<string, Map<string, string>>();
  for (const { from, to } of imports) {
    const [importer, imported] = [childOf(folder, from), childOf(folder, to)];
    if (!importer || !imported || importer === imported) continue;
    if (!between.has(importer)) between.set(importer, new Map());
    between.get(importer)!.set(imported, `${from} imports ${to}`);
  }
  const done = new Set<string>();
  // Goes depth first, where the path holds the folders walked through to get to this one.
  const search = (name: string, path: readonly string[]): string[] => {
    const start = path.indexOf(name);
    if (start >= 0) {
      // With the path a, b, c and the name b, the circle is b, c, b, told by the imports from b to
      // c and from c to b.
      const circle = [...path.slice(start), name];
      return circle.slice(1).map((next, index) => between.get(circle[index]!)!.get(next)!);
    }
    // Must come after the look at the path: folders on the path are done too, and a circle would
    // go unnoticed.
    if (done.has(name)) return [];
    done.add(name);
    for (const next of between.get(name)?.keys() ?? []) {
      const found = search(next, [...path, name]);
      if (found.length > 0) return found;
    }
    return [];
  };
  // Starts from each folder, since one start may not reach them all. What is done stays done
  // between starts.
  return [...between.keys()].flatMap((name) => search(name, []));
}

/** The folder directly inside that holds the file; none for files that lie loose in it. */
function childOf(folder: string, file: string): string | undefined {
  if (!file.startsWith(`${folder}/`)) return undefined;
  const [child, ...rest] = file.slice(folder.length + 1).split("/");
  return rest.length > 0 ? child : undefined;
}

/**
 * "src/a/b.ts" gives "src/a" and "src".
 */
function foldersAbove(file: string): string[] {
  const folder = dirname(file);
  return folder === "." ? [] : [folder, ...foldersAbove(folder)];
}
