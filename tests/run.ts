import { spawnSync } from "node:child_process";
import { mkdtempSync, readFileSync, rmSync } from "node:fs";
import { tmpdir } from "node:os";
import { join, resolve } from "node:path";

const root = resolve(import.meta.dirname, "..");
const reports = mkdtempSync(join(tmpdir(), "lumora-reports-"));
const total = { passed: 0, failed: 0, skipped: 0 };

check("Types", "tsc", ["--noEmit", "-p", "."]);
check("Lint", "biome", ["check", "--error-on-warnings", "."]);
runTests("Unit tests", "vite.config.ts");
runTests("Browser tests", "tests/vitest.config.ts");
rmSync(reports, { recursive: true });

const skipped = total.skipped > 0 ? `, ${total.skipped} skipped` : "";
console.log(`\n${total.passed} passed, ${total.failed} failed${skipped}`);
process.exit(total.failed > 0 || total.passed === 0 ? 1 : 0);

function run(title: string, tool: string, options: string[]): boolean {
  console.log(`\n${title}`);
  const program = join(root, "node_modules", ".bin", process.platform === "win32" ? `${tool}.cmd` : tool);
  const shell = process.platform === "win32";
  return spawnSync(program, options, { cwd: root, stdio: ["ignore", "inherit", "inherit"], shell }).status === 0;
}

/** Counts only when it fails: what passes is no test. */
function check(title: string, tool: string, options: string[]): void {
  if (!run(title, tool, options)) total.failed++;
}

function runTests(title: string, config: string): void {
  const report = join(reports, `${title}.json`);
  const reporters = ["--reporter=default", "--reporter=json", `--outputFile.json=${report}`];
  const succeeded = run(title, "vitest", ["run", "--config", config, ...reporters]);
  const { passed, failed, skipped } = countsOf(report);
  total.passed += passed;
  total.skipped += skipped;
  // A test file that can't be loaded, or an error outside the tests, fails no single test.
  total.failed += succeeded ? failed : Math.max(failed, 1);
}

function countsOf(report: string) {
  try {
    const { numPassedTests, numFailedTests, numPendingTests, numTodoTests } = JSON.parse(readFileSync(report, "utf8"));
    return { passed: numPassedTests, failed: numFailedTests, skipped: numPendingTests + numTodoTests };
  } catch {
    return { passed: 0, failed: 0, skipped: 0 };
  }
}
