import type { DatabaseSync } from "node:sqlite";
import { errorText } from "../../../src/shared/log.ts";

/** `error` is empty when the change is on disk. */
type Answer = (error: string) => void;

/** Writes that arrive together share one transaction, and so one wait for the disk. */
export class GroupCommit {
  readonly #database: DatabaseSync;
  readonly #begin;
  readonly #commit;
  #answers: Answer[] = [];
  #erases = false;

  constructor(database: DatabaseSync) {
    this.#database = database;
    this.#begin = database.prepare("BEGIN IMMEDIATE");
    this.#commit = database.prepare("COMMIT");
  }

  /** Each change is one statement, so that a failed one leaves nothing behind. `erases`: not even in the file's log. */
  write(change: () => void, answer: Answer, erases = false): void {
    try {
      if (!this.#database.isTransaction) {
        this.#begin.run();
        setImmediate(() => this.commit());
      }
      change();
      this.#answers.push(answer);
      this.#erases ||= erases;
    } catch (error) {
      // A full disk, for one, ends the whole transaction.
      if (!this.#database.isOpen || !this.#database.isTransaction) this.#answerAll(errorText(error));
      answer(errorText(error));
    }
  }

  /** Brings everything written so far to disk and answers it. */
  commit(): void {
    if (!this.#database.isOpen || !this.#database.isTransaction) return;
    let failure = "";
    try {
      this.#commit.run();
    } catch (error) {
      failure = errorText(error);
      if (this.#database.isTransaction) this.#database.exec("ROLLBACK");
    }
    if (this.#erases) this.#emptyLog();
    this.#answerAll(failure);
  }

  #emptyLog(): void {
    try {
      this.#database.exec("PRAGMA wal_checkpoint(TRUNCATE)");
      this.#erases = false;
    } catch {
      // Tried again with the next change
    }
  }

  #answerAll(error: string): void {
    const answers = this.#answers;
    this.#answers = [];
    for (const answer of answers) answer(error);
  }
}
