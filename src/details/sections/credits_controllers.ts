/*
 * Loads the team of a title, its cast and crew, as soon as a controller is made, and offers it as
 * signals. A team that the item already carries is used directly; otherwise fetchTeam asks for it,
 * and the answer is also stored with the catalogue service. The two exported classes differ only
 * in the word they put into the log.
 */
import { type ReadonlySignal, signal } from "@preact/signals";
import { find } from "../../services/registry.ts";
import { errorText, log } from "../../shared/log.ts";
import type { Item, Team } from "../../shared/messages/index.ts";
import { fetchTeam } from "./title_requests.ts";

class CreditsController {
  readonly item: Item;
  readonly #what: string;
  readonly #team = signal<Team | null>(null);
  readonly #loaded = signal(false);
  #isClosed = false;

  /** Null while it loads and when there is none. */
  readonly team: ReadonlySignal<Team | null> = this.#team;
  /** The load has ended, well or not. */
  readonly loaded: ReadonlySignal<boolean> = this.#loaded;

  /**
   * loadTeam runs synchronously up to its first await, so the fields it reads must be set before
   * the call. With a team at hand, loaded is already true when the constructor returns.
   */
  constructor(item: Item, what: string) {
    this.item = item;
    this.#what = what;
    void this.loadTeam();
  }

  async loadTeam(): Promise<void> {
    const { item } = this;
    if (item.id < 1) {
      this.#loaded.value = true;
      return;
    }
    // A team counts only under the item's own id; one that belongs to another id is fetched anew.
    if (item.team?.id === item.id) {
      this.#team.value = item.team;
      this.#loaded.value = true;
      return;
    }
    try {
      const team = await fetchTeam(item);
      // After dispose a late answer is dropped whole: neither the signals nor the catalogue's
      // details change.
      if (this.#isClosed) return;
      this.#team.value = team;
      find("catalogueSearchService").updateTmdbDetails(item, (known) => ({ ...known, team }));
    } catch (error) {
      log(`Could not load ${this.#what} for TMDB item ${item.id} ${errorText(error)}`);
    }
    // Reached after a failure too. A null team with loaded true therefore tells a view to stop
    // waiting.
    if (!this.#isClosed) this.#loaded.value = true;
  }

  dispose(): void {
    this.#isClosed = true;
  }
}

export class ActorCreditsController extends CreditsController {
  constructor(item: Item) {
    super(item, "cast");
  }
}

export class CrewCreditsController extends CreditsController {
  constructor(item: Item) {
    super(item, "crew");
  }
}
