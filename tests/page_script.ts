import { join } from "node:path";
import { build, type Rolldown } from "vite";

/** Makes a file of `pages/` and all that it imports into one script, which puts its exports under `name` and brings its styles. */
export async function buildPageScript(file: string, name: string): Promise<string> {
  const entry = join(import.meta.dirname, "pages", file);
  const [bundle] = (await build({
    configFile: false,
    logLevel: "error",
    oxc: { jsx: { runtime: "automatic", importSource: "preact" } },
    build: { write: false, lib: { entry, formats: ["iife"], name } },
  })) as Rolldown.RolldownOutput[];
  const [{ code }, ...others] = bundle!.output;
  const styles = others.flatMap((file) => (file.type === "asset" && file.fileName.endsWith(".css") ? file.source : []));
  if (styles.length === 0) return code;
  return `document.head.append(Object.assign(document.createElement("style"), ${JSON.stringify({ textContent: styles.join("\n") })}));${code}`;
}
