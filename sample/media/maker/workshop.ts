/*
 * Runs the recipes that make files, and decides which goes on when several are under way. A job
 * stays in the map while its file is being made; after that, the file on disk shows that the work
 * is done. A recipe gets `need`, to have another file made first, and `pause`, where it gives way
 * to urgent work.
 */
import { existsSync, mkdirSync, renameSync, rmSync } from "node:fs";
import { dirname } from "node:path";
import type { Recipe } from "./recipes.ts";

type Job = { done: Promise<void>; isAskedFor: boolean; neededBy: Job[] };

/**
 * Makes each file once, however many ask for it. What somebody waits for goes first, with all that it needs: other work
 * stands still meanwhile. A file gets its name only when it is whole.
 */
export class Workshop {
  #recipeFor: (path: string) => Recipe | null;
  #jobs = new Map<string, Job>();
  #standing: (() => void)[] = [];

  constructor(recipeFor: (path: string) => Recipe | null) {
    this.#recipeFor = recipeFor;
  }

  /** `isAskedFor`: somebody waits for it now. */
  make(path: string, isAskedFor: boolean): Promise<void> {
    return this.#make(path, isAskedFor, null);
  }

  async #make(path: string, isAskedFor: boolean, neededBy: Job | null): Promise<void> {
    if (existsSync(path)) return;
    const recipe = this.#recipeFor(path);
    if (!recipe) throw new Error(`nothing is known about ${path}`);
    let job = this.#jobs.get(path);
    if (!job) {
      // In the map before the work begins, since a recipe runs at once up to its first wait and
      // may ask for other files there.
      job = { done: Promise.resolve(), isAskedFor, neededBy: [] };
      this.#jobs.set(path, job);
      job.done = this.#work(path, recipe, job);
    }
    job.isAskedFor ||= isAskedFor;
    if (neededBy) job.neededBy.push(neededBy);
    this.#wake();
    await job.done;
  }

  async #work(path: string, recipe: Recipe, job: Job): Promise<void> {
    const target = `making/${process.pid}-${path.replaceAll("/", "-")}`;
    try {
      await recipe(target, {
        need: (other) => this.#make(other, false, job),
        pause: () => this.#pause(job),
      });
      mkdirSync(dirname(path), { recursive: true });
      // If the file has come to be there meanwhile, that one stays and this one is removed below.
      if (!existsSync(path)) renameSync(target, path);
    } finally {
      rmSync(target, { recursive: true, force: true });
      this.#jobs.delete(path);
      this.#wake();
    }
  }

  #isUrgent(job: Job): boolean {
    return job.isAskedFor || job.neededBy.some((other) => this.#isUrgent(other));
  }

  async #pause(job: Job): Promise<void> {
    await new Promise((resolve) => setImmediate(resolve));
    // Looks again after each wake: the job may have become urgent meanwhile, directly or through a
    // job that needs it.
    while (!this.#isUrgent(job) && [...this.#jobs.values()].some((other) => other.isAskedFor)) {
      await new Promise<void>((resolve) => this.#standing.push(resolve));
    }
  }

  #wake(): void {
    for (const goOn of this.#standing.splice(0)) goOn();
  }
}
