import type { InfoMedia } from "../../content_engine/options/info_media.ts";
import { needsUrlResolution } from "../../content_engine/options/option_facts.ts";
import { type RenewalParts, SourceRenewalService } from "../../content_engine/sources/source_renewal.ts";
import { log } from "../../shared/log.ts";
import { isRefusedStatus } from "../../shared/refused_status.ts";
import type { PlayerFailure, TitlePlayer } from "../players/title_player.ts";

/** So long, a failure is likely to come from a refusal. */
const refusalCountsMs = 90_000;

export interface PlaybackRenewalParts extends Pick<RenewalParts, "resolve"> {
  readonly players: { readonly current: TitlePlayer | null };
  /** The option plays on with a new address. */
  onRenewed(option: InfoMedia): void;
}

/** Keeps the address of what plays alive, and heals a playback whose address has run out. */
export class PlaybackRenewal {
  readonly #parts: PlaybackRenewalParts;
  readonly #service: SourceRenewalService;
  #refusedAt = Number.NEGATIVE_INFINITY;
  #isRecovering = false;
  /** For opening the source anew, where the player couldn't take the address in place. */
  #renewed: InfoMedia | null = null;

  constructor(parts: PlaybackRenewalParts) {
    this.#parts = parts;
    this.#service = new SourceRenewalService({
      resolve: parts.resolve,
      apply: async (renewed) => {
        const outcome = await parts.players.current?.renew(renewed.url!, renewed.headers ?? new Map());
        if (outcome === "applied" || outcome === "unchanged") parts.onRenewed(renewed);
        return outcome ?? "unsupported";
      },
    });
  }

  /** The option has started. */
  follow(option: InfoMedia): void {
    if (needsUrlResolution(option)) this.#service.setSource(option);
    else this.#service.cancelRenewal();
  }

  cancel(): void {
    this.#service.cancelRenewal();
  }

  /** The server refuses what plays. */
  noteRefusal(httpStatus: number): void {
    this.#refusedAt = Date.now();
    if (!this.#service.option) return;
    log(`the source answered ${httpStatus}: renewing`, { name: "SourceRenewal" });
    void this.#service.renewAfterAuthError();
  }

  /** Whether the playback goes on in spite of the failure. */
  async recover({ httpStatus }: PlayerFailure): Promise<boolean> {
    const wasRefused = isRefusedStatus(httpStatus) || Date.now() - this.#refusedAt < refusalCountsMs;
    if (!this.#service.option || !(wasRefused || this.#service.isRunning)) return false;
    // The first report decides
    if (this.#isRecovering) return true;
    this.#isRecovering = true;
    try {
      const { outcome, option } = await this.#service.renewAfterAuthError();
      const isApplied = outcome === "applied" || outcome === "unchanged";
      if (isApplied && (await this.#parts.players.current?.retry())) return true;
      if (isApplied || outcome === "incompatible") this.#renewed = option;
      return false;
    } finally {
      this.#isRecovering = false;
    }
  }

  /** Once. */
  takeRenewed(): InfoMedia | null {
    const renewed = this.#renewed;
    this.#renewed = null;
    return renewed;
  }
}
