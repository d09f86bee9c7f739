/** In lower case, without folders and extension. */
export function fileStem(path: string): string {
  const name = path.trim().split(/[\\/]/).at(-1)!;
  const dot = name.lastIndexOf(".");
  return (dot > 0 ? name.slice(0, dot) : name).toLowerCase();
}

/** The longest of these stems that a stem is, or begins with before more words, as "film.en" does with "film"; else null. */
export function likeWhichStem(stem: string, stems: ReadonlySet<string>): string | null {
  for (let end = stem.length; end > 0; end--) {
    const isWhole = end === stem.length || " (-._[".includes(stem[end]!);
    if (isWhole && stems.has(stem.slice(0, end))) return stem.slice(0, end);
  }
  return null;
}

/** Like which of these videos a subtitle is named. It may have a mere number for a name, in a folder named like its video. */
export function namedLike(name: string, stems: ReadonlySet<string>): string | null {
  const folders = name.split("/").slice(0, -1).reverse();
  const stemsOfName = [fileStem(name), ...folders.map((folder) => folder.toLowerCase())];
  return stemsOfName.map((stem) => likeWhichStem(stem, stems)).find((stem) => stem !== null) ?? null;
}
