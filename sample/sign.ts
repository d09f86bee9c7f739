/*
 * Command that signs an engine script and writes the signed document beside it or where --out
 * says. It runs from top to bottom: the arguments are checked and the script is read before the
 * key is loaded, so a wrong call doesn't leave a new key file behind. Each expected failure ends
 * in refuse, with a message and no stack trace.
 */
import { readFile, writeFile } from "node:fs/promises";
import { parseArgs } from "node:util";
import { anyVersion, engineDocument } from "./engine_document.ts";
import { loadOrMakeKey, publicKeyText } from "./signing.ts";

const usage = `Signs an engine script.

  npm run sign -- SCRIPT --url ADDRESS [--key FILE] [--out FILE] [--name NAME] [--channel stable] [--min N] [--max N]

SCRIPT     the script's file
--url      the address where the script will be served
--key      the private key (default engine_key.pem; made when there is none)
--out      the document to write (default SCRIPT.signed.json)
--min, --max  the application versions that the script works with, 10203 for version 1.2.3 (default 1 and up)`;

/**
 * Has to stay below usage, which readArguments needs when an option is wrong.
 */
const { values, positionals } = readArguments();

const [script] = positionals;
if (!script || !values.url) refuse(usage);
const code = await readFile(script, "utf8").catch(() => refuse(`${script} can't be read.`));

const contract = { min: versionCode("min", values.min), max: versionCode("max", values.max) };
const key = await loadOrMakeKey(values.key).catch((error: Error) => refuse(error.message));
const out = values.out ?? `${script}.signed.json`;
const about = {
  channel: values.channel,
  name: values.name ?? script,
  url: values.url,
  contract,
};
await writeFile(out, engineDocument(code, about, key)).catch(() => refuse(`${out} can't be written.`));
console.log(`Document:   ${out}`);
console.log(`Public key: ${publicKeyText(key)}`);

/**
 * Takes digits only, so "1.2.3", "-1" and an empty value are refused and don't turn into NaN or a
 * negative version.
 */
function versionCode(name: string, text: string): number {
  return /^\d+$/.test(text) ? Number(text) : refuse(`--${name} takes a whole number, 10203 for version 1.2.3.`);
}

/**
 * Returning never lets callers use it as a value: after the check above, script and values.url
 * count as strings.
 */
function refuse(reason: string): never {
  console.error(reason);
  process.exit(2);
}

function readArguments() {
  try {
    return parseArgs({
      allowPositionals: true,
      options: {
        url: { type: "string" },
        key: { type: "string", default: "engine_key.pem" },
        out: { type: "string" },
        name: { type: "string" },
        channel: { type: "string", default: "stable" },
        min: { type: "string", default: "1" },
        max: { type: "string", default: String(anyVersion) },
      },
    });
  } catch (error) {
    return refuse(`${(error as Error).message}\n\n${usage}`);
  }
}
