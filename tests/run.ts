/*
 * Runs the type check, the linter and both test suites one after another, then prints the failures
 * and totals together. A step that fails doesn't stop the next ones. The test runner writes its
 * results as JSON into a temporary folder, from which the counts and messages are read back into
 * shared totals. The exit code comes from those totals.
 */
import { type SpawnSyncOptions, spawnSync } from "node:child_process";
import { mkdtempSync, readFileSync, rmSync } from "node:fs";
import { tmpdir } from "node:os";
import { join, relative, resolve } from "node:path";

/**
 * The functions below are hoisted, but these constants are not, so they have to stand above the
 * first call.
 */
const root = resolve(import.meta.dirname, "..");
const reports = mkdtempSync(join(tmpdir(), "lumora-reports-"));
const total = { passed: 0, failed: 0, skipped: 0 };
const failures: string[] = [];

check("Types", "tsc", ["--noEmit", "-p", "."]);
check("Lint", "biome", ["check", "--error-on-warnings", "."]);
runTests("Unit tests", "vite.config.ts");
runTests("Browser tests", "tests/vitest.config.ts");
// Has to come before `process.exit`, which ends the program at once.
rmSync(reports, { recursive: true });

for (const failure of failures) console.log(`\nFailed: ${failure}`);
const skipped = total.skipped > 0 ? `, ${total.skipped} skipped` : "";
console.log(`\n${total.passed} passed, ${total.failed} failed${skipped}`);
// A run in which no test passed fails too, so an empty run can't look like a success.
process.exit(total.failed > 0 || total.passed === 0 ? 1 : 0);

function run(title: string, tool: string, options: string[]): boolean {
  console.log(`\n${title}`);
  const program = join(root, "node_modules", ".bin", tool);
  const about: SpawnSyncOptions = { cwd: root, stdio: ["ignore", "inherit", "inherit"] };
  // The status is null when the tool could not be started or was killed by a signal, which counts
  // as failed here.
  if (process.platform !== "win32") return spawnSync(program, options, about).status === 0;
  // There it is a script for the shell, which splits what isn't quoted.
  const line = [`${program}.cmd`, ...options].map((word) => `"${word}"`).join(" ");
  return spawnSync(line, { ...about, shell: true }).status === 0;
}

/** Counts only when it fails: what passes is no test. */
function check(title: string, tool: string, options: string[]): void {
  if (run(title, tool, options)) return;
  total.failed++;
  failures.push(title);
}

function runTests(title: string, config: string): void {
  const report = join(reports, `${title}.json`);
  // One reporter is for the reader of the output, the other for the file that the counts come
  // from.
  const reporters = ["--reporter=default", "--reporter=json", `--outputFile.json=${report}`];
  const succeeded = run(title, "vitest", ["run", "--config", config, ...reporters]);
  const { passed, failed, skipped, failures: found } = resultOf(report);
  total.passed += passed;
  total.skipped += skipped;
  // A test file that can't be loaded, or an error outside the tests, fails no single test.
  total.failed += succeeded ? failed : Math.max(failed, 1);
  // If the runner fails but names no failed test, the suite's title stands in the list, matching
  // the one failure counted above.
  if (!succeeded) failures.push(...(found.length > 0 ? found : [`${title}, outside the tests`]));
}

interface FileResult {
  readonly name: string;
  readonly status: string;
  readonly message: string;
  readonly assertionResults: readonly { fullName: string; status: string; failureMessages: readonly string[] }[];
}

function resultOf(report: string) {
  try {
    const result = JSON.parse(readFileSync(report, "utf8"));
    const { numPassedTests, numFailedTests, numPendingTests, numTodoTests, testResults } = result;
    const skipped = numPendingTests + numTodoTests;
    return { passed: numPassedTests, failed: numFailedTests, skipped, failures: testResults.flatMap(failuresOf) };
  } catch {
    // A missing or unreadable report counts as nothing; if the runner failed as well, the caller
    // still makes one failure of it.
    return { passed: 0, failed: 0, skipped: 0, failures: [] };
  }
}

/** Told once more at the end: a long output is often read, or kept, from there. */
function failuresOf({ name, status, message, assertionResults }: FileResult): string[] {
  const file = relative(root, name);
  const failed = assertionResults.filter((test) => test.status === "failed");
  // A file can fail without a failed test, for example when it doesn't load; then its own message
  // is all there is to tell.
  if (failed.length === 0) return status === "failed" ? [`${file}\n${message}`] : [];
  return failed.map((test) => `${file}: ${test.fullName}\n${test.failureMessages.join("\n")}`);
}
