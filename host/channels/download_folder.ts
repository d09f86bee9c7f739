import { existsSync, mkdirSync, readdirSync, readFileSync, realpathSync } from "node:fs";
import { homedir } from "node:os";
import { isAbsolute, join } from "node:path";
import { appName } from "../../src/shared/app_name.ts";
import { pathBelow } from "./allowed_paths.ts";

/** The real path of the folder in which this user's programs put what they download. It is made when it is missing. */
export function usualDownloadFolder(): string {
  const usual = join(homedir(), "Downloads");
  const named = process.platform === "linux" && !holdsDownloads(usual) ? namedBySystem() : null;
  if (named !== null) {
    try {
      // Without its parents, which may lie on a drive that is gone.
      if (!existsSync(named)) mkdirSync(named);
      if (isNarrow(named)) return realpathSync(named);
    } catch {
      // The usual one is always there.
    }
  }
  mkdirSync(usual, { recursive: true });
  return realpathSync(usual);
}

/** Earlier versions knew no other folder. */
function holdsDownloads(folder: string): boolean {
  try {
    return readdirSync(join(folder, `downloads_${appName}`)).length > 0;
  } catch {
    return false;
  }
}

/** Desktops name the folder in the user's language, in a file of assignments as a shell writes them. */
function namedBySystem(): string | null {
  const configuration = process.env.XDG_CONFIG_HOME || join(homedir(), ".config");
  let content: string;
  try {
    content = readFileSync(join(configuration, "user-dirs.dirs"), "utf8");
  } catch {
    return null;
  }
  const [, home = "", rest = ""] = /^\s*XDG_DOWNLOAD_DIR="(\$HOME(?=[/"]))?((?:\\.|[^"\\])*)"/m.exec(content) ?? [];
  const path = join(home && homedir(), rest.replace(/\\(.)/g, "$1"));
  return isAbsolute(path) ? path : null;
}

/** The page may read all of the folder. Systems name the home folder itself when the one for downloads is gone. */
function isNarrow(path: string): boolean {
  return pathBelow(realpathSync(path), realpathSync(homedir())) === null;
}
