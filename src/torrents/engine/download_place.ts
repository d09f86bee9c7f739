import { platform } from "../../platform/index.ts";
import { downloadMark } from "../../shared/managed_folders.ts";
import { ExplainedError, pick } from "../../ui_kit/index.ts";

/** A download's own folder in a download folder. */
export interface DownloadPlace {
  /** A path, or the "content://" name of a folder that the user chose. */
  readonly directory: string;
  readonly folderName: string;
}

/** For a download that needs no permission. What it finds there stays the user's own. */
export async function makeDownloadFolder(path: string): Promise<void> {
  const { files } = platform();
  await files.createFolder(path);
  if ((await files.list(path)).length > 0) return;
  // Some drives take no hidden files, but films
  await files.write(`${path}/${downloadMark}`, "").catch(() => {});
}

/** Whether a download from before there was a mark stays when all downloads in its chosen folder are cleared. */
export async function isSparedByClearing(place: DownloadPlace): Promise<boolean> {
  if (!isChosen(place) || (await stateOfPlace(place)) !== "there") return false;
  const mark = `${pathOf(place)}/${downloadMark}`;
  return (await platform().files.status(mark)) === null;
}

/** "unreachable": the download folder itself is gone, as when its drive is unplugged. Null: it can't be told. */
export async function stateOfPlace(place: DownloadPlace): Promise<"there" | "gone" | "unreachable" | null> {
  const { files } = platform();
  try {
    if (await files.status(pathOf(place))) return "there";
    return (await files.status(place.directory)) ? "gone" : "unreachable";
  } catch {
    return null;
  }
}

/**
 * Where the download's folder lies now: in the download folder that it has, or else in the present one. `isNew`: nothing
 * was saved yet, and only a download folder that is gone, and wasn't chosen by the user, gives way to the present one.
 */
export async function presentPlace(
  place: DownloadPlace,
  { presentDirectory, isNew }: { presentDirectory: () => Promise<string>; isNew: boolean },
): Promise<DownloadPlace> {
  const state = await stateOfPlace(place);
  if (state === "there" || (isNew && (state === "gone" || isChosen(place)))) return place;
  const directory = await presentDirectory().catch(() => place.directory);
  if (directory === place.directory) return place;
  const moved = { ...place, directory };
  return isNew || (await stateOfPlace(moved)) === "there" ? moved : place;
}

/** The path or name that a file of the download has after its folder was moved. */
export function movedPath(path: string, from: DownloadPlace, to: DownloadPlace): string {
  const start = `${pathOf(from)}/`;
  const withSlashes = (text: string) => text.replaceAll("\\", "/");
  if (!withSlashes(path).startsWith(withSlashes(start))) return path;
  const names = path.slice(start.length).split("/");
  const plain = isChosen(from) ? names.map(decodeURIComponent) : names;
  return [pathOf(to), ...(isChosen(to) ? plain.map(encodeURIComponent) : plain)].join("/");
}

/** For files that were to be deleted. */
export function unreachableFolder(): ExplainedError {
  return new ExplainedError(
    pick(
      "La carpeta de descargas no está disponible. Conecta su unidad, o quita la descarga solo de la lista.",
      "The download folder isn't available. Connect its drive, or remove the download from the list only.",
    ),
  );
}

/** For a new download: its folder isn't made anew on the disk that lies under a drive that is gone. */
export function missingFolder(path: string): ExplainedError {
  return new ExplainedError(missingFolderText(path));
}

export function missingFolderText(path: string): string {
  return pick(
    `Falta la carpeta de descargas. Conecta su unidad o créala de nuevo: ${path}`,
    `The download folder is missing. Connect its drive, or make it anew: ${path}`,
  );
}

function isChosen({ directory }: DownloadPlace): boolean {
  return directory.startsWith("content://");
}

function pathOf(place: DownloadPlace): string {
  return `${place.directory}/${isChosen(place) ? encodeURIComponent(place.folderName) : place.folderName}`;
}
