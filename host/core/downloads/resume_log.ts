import { appendFileSync, readFileSync, rmSync, truncateSync, writeFileSync } from "node:fs";
import { parseJsonOrNull } from "../../../src/shared/json/ordered_json.ts";
import { integerOr, objectOrEmpty, textOr } from "../../../src/shared/json/value_or_default.ts";

/**
 * What is known of a file that is being fetched. Each line adds a fact, so that the process may end at any moment and
 * costs no more than its last line.
 */
export class ResumeLog {
  readonly #path: string;
  /** Of the file's pieces; "" for a new log. */
  fingerprint = "";
  /** Length of the file after each piece that was joined to it. */
  readonly joined: number[] = [];
  /** What the server calls the version of a file, by piece. */
  readonly validators = new Map<number, string>();

  constructor(path: string) {
    this.#path = path;
    let text = "";
    try {
      text = readFileSync(path, "utf8");
    } catch (error) {
      if ((error as NodeJS.ErrnoException).code !== "ENOENT") throw error;
    }
    // A full disk may have cut the last line off; the next one must not go on there
    const whole = text.slice(0, text.lastIndexOf("\n") + 1);
    if (whole !== text) truncateSync(path, Buffer.byteLength(whole));
    for (const line of whole.split("\n").slice(0, -1)) this.#read(objectOrEmpty(parseJsonOrNull(line)));
  }

  begin(fingerprint: string): void {
    this.fingerprint = fingerprint;
    this.joined.length = 0;
    this.validators.clear();
    writeFileSync(this.#path, `${JSON.stringify({ fingerprint })}\n`);
  }

  addJoined(length: number): void {
    this.joined.push(length);
    this.#add({ joined: length });
  }

  setValidator(piece: number, validator: string): void {
    if (this.validators.get(piece) === validator) return;
    this.validators.set(piece, validator);
    this.#add({ piece, validator });
  }

  /** The file has its name, or there is none any more. */
  remove(): void {
    rmSync(this.#path, { force: true });
  }

  #add(fact: object): void {
    appendFileSync(this.#path, `${JSON.stringify(fact)}\n`);
  }

  #read(fact: Record<string, unknown>): void {
    this.fingerprint = textOr(fact.fingerprint, this.fingerprint);
    const length = integerOr(fact.joined, null);
    if (length !== null) this.joined.push(length);
    const piece = integerOr(fact.piece, null);
    if (piece !== null) this.validators.set(piece, textOr(fact.validator, ""));
  }
}
