/*
 * Searches the application's style sheets and scripts for web features that came to Chromium after
 * the oldest supported version. Regular expressions pick names out of the text, each name is
 * paired with its entries in the compatibility data, and a shared filter keeps those that are too
 * new. Names without an entry pass unnoticed. The first test runs this over the sources and
 * expects nothing; the second feeds it small samples, to show that the patterns do find things.
 */
import { globSync, readFileSync } from "node:fs";
import { createRequire } from "node:module";
import type { Identifier } from "@mdn/browser-compat-data";
import { expect, test } from "vitest";

/** The Chromium of the oldest televisions that the application is for. */
const oldest = 108;

/** Without them everything is there and works, or something else stands in. */
const dispensable = new Set([
  "text-wrap",
  "scrollbar-color",
  "scrollbar-width",
  "overscroll-behavior",
  "overscroll-behavior-x",
  "justify-content: safe",
  // The build adds the older form
  "mask-composite",
  // Ends there too, with another error
  "AbortSignal.timeout",
  ".disableRemotePlayback",
]);

type Named = readonly [name: string, ...features: (Identifier | undefined)[]];

const data = createRequire(import.meta.url)("@mdn/browser-compat-data") as Identifier;
const { properties, selectors, types, "at-rules": rules } = data.css!;
const classes: Record<string, Identifier> = { ...data.javascript!.builtins, ...data.api };
/**
 * One name may belong to several classes, and the text doesn't tell which is meant, so all its
 * entries are kept together.
 */
const members = Map.groupBy(Object.values(classes).flatMap(partsOf), ([name]) => name);
/** Functions stand below the type that they give. */
const functions = Map.groupBy(partsBelow(types!), ([name]) => name.replace(/-function$/, ""));

function partsOf(feature: Identifier): [name: string, Identifier][] {
  const parts = Object.entries(feature) as [string, Identifier][];
  // `__compat` holds the support data, not a part, so leaving it out also keeps `partsBelow` from
  // descending into it. Without its ending, `canParse_static` is found as `canParse`.
  return parts.flatMap(([name, part]) => (name === "__compat" ? [] : [[name.replace(/_static$/, ""), part]]));
}

function partsBelow(feature: Identifier): [name: string, Identifier][] {
  return partsOf(feature).flatMap((part) => [part, ...partsBelow(part[1])]);
}

const partsCalled = (name: string, parts: typeof members) => (parts.get(name) ?? []).map(([, part]) => part);

/** Chromium's first versions that know it whole. */
function versionsWith(feature: Identifier | undefined, mayHavePrefix: boolean): number[] {
  // Support is one statement or a list of them, hence the `flat`. Versions behind a flag or only
  // partly implemented don't count, a false version gives nothing, and one without digits counts
  // as infinitely new.
  return [feature?.__compat?.support.chrome ?? []]
    .flat()
    .filter((known) => !known.flags && !known.partial_implementation && (mayHavePrefix || !known.prefix))
    .flatMap(({ version_added: version }) => (version ? [Number(/\d+/.exec(version) ?? Infinity)] : []));
}

/** Names that stand for nothing older. */
function newer(named: readonly Named[], mayHavePrefix: boolean): string[] {
  return named.flatMap(([name, ...features]) => {
    const versions = features.flatMap((feature) => versionsWith(feature, mayHavePrefix));
    // The earliest version decides. With 45 for one class and 122 for another, the name passes, as
    // 45 isn't above 108; with 122 alone it is reported.
    return versions.length > 0 && Math.min(...versions) > oldest && !dispensable.has(name) ? [name] : [];
  });
}

function find(text: string, pattern: RegExp, name: (...groups: string[]) => Named): Named[] {
  return [...text.matchAll(pattern)].map(([, ...groups]) => name(...groups));
}

/** The build adds prefixes. */
function newerInSheet(text: string): string[] {
  const sheet = text.replace(/\/\*.*?\*\//gs, "");
  // A selector such as `b:dir(rtl)` isn't taken for a declaration, because a brace opens after it
  // where a semicolon or closing brace would have to stand.
  const values = [...sheet.matchAll(/([\w-]+):([^;{}]*)[;}]/g)].flatMap(([, property = "", value = ""]) => {
    // For a dispensable property the words of its value aren't looked up either.
    const known = dispensable.has(property) ? undefined : properties![property];
    return [
      [property, known] as const,
      ...find(value, /(?<![\w-])([a-z-]+)/g, (word) => [`${property}: ${word}`, known?.[word]]),
    ];
  });
  const others = [
    ...find(sheet, /@([\w-]+)/g, (rule) => [`@${rule}`, rules![rule]]),
    ...find(sheet, /:([a-z-]+)(?=[^;}]*\{)/g, (name) => [`:${name}`, selectors![name]]),
    ...find(sheet, /([a-z-]+)\(/g, (name) => [`${name}()`, ...partsCalled(name, functions)]),
    ...find(sheet, /([a-z]+)\(from /g, (name) => [`${name}(from)`, types!.color![name]?.relative_syntax]),
    ...find(sheet, /\d([a-z]+)\b/g, (unit) => [`1${unit}`, types!.length![unit]]),
  ];
  return newer([...values, ...others], true);
}

/** `own`: what the sources define themselves, also for older browsers. */
function newerInScript(text: string, own: ReadonlySet<string>): string[] {
  const event = (name: string): Named => [`"${name}"`, ...partsCalled(`${name}_event`, members)];
  // Names of members are looked up regardless of their object, so `URL.canParse` is reported
  // twice: as a whole and as `.canParse`. What the sources define themselves is skipped in both
  // places, but not after `new`.
  const named = [
    ...find(text, /\bnew ([A-Z]\w*)/g, (name) => [name, classes[name]]),
    ...find(text, /\b([A-Z]\w*\.(\w+))/g, (whole, name) => {
      const owner = classes[whole.split(".")[0]!];
      // `classes` keeps the names as the data has them, so the static form has to be tried as
      // well.
      return [whole, own.has(name) ? undefined : (owner?.[name] ?? owner?.[`${name}_static`])];
    }),
    ...find(text, /(?<!dataset)\.(\w+)/g, (name) => [`.${name}`, ...(own.has(name) ? [] : partsCalled(name, members))]),
    ...find(text, /EventListener\(\s*"(\w+)"/g, event),
    ...find(text, /\bon([A-Z]\w+)=/g, (name) => event(name.toLowerCase())),
    ...find(text, /\b([a-z]+[A-Z]\w*):/g, (name) => [name, properties![name.replace(/[A-Z]/g, "-$&").toLowerCase()]]),
  ];
  return newer(named, false);
}

const read = (pattern: string) =>
  globSync(pattern)
    .filter((path) => !/\.test\.|\/testing\//.test(path))
    .map((path) => ({ path, text: readFileSync(path, "utf8") }));

test("the page needs nothing that the browsers of televisions lack", () => {
  const [sheets, scripts] = [read("src/**/*.css"), read("src/**/*.{ts,tsx}")];
  // Takes in more than definitions: a plain call such as `name(` matches too. Any name caught here
  // is no longer checked as a member.
  const defined = /(?<![.\w])(\w+)\??(?=[:(<,;]| }| =)/g;
  const own = new Set(scripts.flatMap(({ text }) => [...text.matchAll(defined)].map(([, name]) => name!)));
  const found = [
    ...sheets.map(({ path, text }) => [path, newerInSheet(text)] as const),
    ...scripts.map(({ path, text }) => [path, newerInScript(text, own)] as const),
  ];
  // If the patterns matched no files, the next expectation would hold for an empty list.
  expect(found.length).toBeGreaterThan(1000);
  expect(found.filter(([, names]) => names.length > 0)).toEqual([]);
});

test("what they lack is found wherever it stands", () => {
  // `mask-image` isn't expected below, though the script sample has `maskImage` reported: a
  // version that needs a prefix is enough for sheets, but not for scripts.
  const sheet = `@scope (a) { b:dir(rtl) { paint-order: stroke; color: rgb(from red r g b); height: 1lh; } }
    c { grid-template-columns: subgrid; background: linear-gradient(light-dark(red, blue), red); mask-image: none }`;
  expect(newerInSheet(sheet).toSorted()).toEqual(
    ["@scope", ":dir", "paint-order", "rgb(from)", "1lh", "grid-template-columns: subgrid", "light-dark()"].toSorted(),
  );
  const script = `row.addEventListener("scrollend", () => new CloseWatcher()); URL.canParse(a.union(b).values());
    <p onScrollEnd={look} style={{ maskImage: image, color: "red" }} />`;
  // "scrollend" stands here twice, once for the listener and once for the `onScrollEnd` attribute.
  expect(newerInScript(script, new Set()).toSorted()).toEqual(
    ['"scrollend"', '"scrollend"', "CloseWatcher", "URL.canParse", ".canParse", ".union", "maskImage"].toSorted(),
  );
});
