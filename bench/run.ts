/*
 * Runs the benchmarks of this folder one after another in order of file name, prints a row for
 * each measurement and exits with 1 if a ratio is over its limit.
 */
import { readdirSync } from "node:fs";
import type { Measurement } from "./measurement.ts";

const files = readdirSync(import.meta.dirname).filter((file) => file.endsWith(".ts") && file !== "run.ts");
const rows: Measurement[] = [];
for (const file of files.sort()) {
  const module = await import(`./${file}`);
  // Helper modules are imported too, but export no run.
  if (typeof module.run === "function") rows.push(...(await module.run()));
}

const widest = Math.max(...rows.map(({ name }) => name.length));
console.log(`${"".padEnd(widest)}   ratio   limit`);
for (const { name, ratio, limit, detail } of rows) {
  const verdict = ratio <= limit ? "ok  " : "over";
  console.log(
    `${name.padEnd(widest)}  ${ratio.toFixed(2).padStart(6)}  ${limit.toFixed(2).padStart(6)}  ${verdict}  ${detail}`,
  );
}
process.exit(rows.every(({ ratio, limit }) => ratio <= limit) ? 0 : 1);
