import { appendFileSync, readFileSync, writeFileSync } from "node:fs";
import { integerOr, objectOrEmpty, textOr } from "../../../src/shared/json/lenient_json.ts";
import { parseJsonOrNull } from "../../../src/shared/json/ordered_json.ts";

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
  isWhole = false;

  constructor(path: string) {
    this.#path = path;
    let text = "";
    try {
      text = readFileSync(path, "utf8");
    } catch (error) {
      if ((error as NodeJS.ErrnoException).code !== "ENOENT") throw error;
    }
    // The last line is followed by an end, or it isn't complete
    for (const line of text.split("\n").slice(0, -1)) this.#read(objectOrEmpty(parseJsonOrNull(line)));
  }

  begin(fingerprint: string): void {
    this.fingerprint = fingerprint;
    this.joined.length = 0;
    this.validators.clear();
    this.isWhole = false;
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

  setWhole(): void {
    this.isWhole = true;
    this.#add({ isWhole: true });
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
    this.isWhole ||= fact.isWhole === true;
  }
}
