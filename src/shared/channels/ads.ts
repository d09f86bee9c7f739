/** What an ad shows. */
export interface AdCreative {
  readonly title: string;
  readonly text: string;
  /** On its button. */
  readonly action: string;
  /** Where the button leads; empty for nowhere. */
  readonly address: string;
  /** Address of a small square picture; empty for none. */
  readonly icon: string;
  /** Where it says why this ad shows, and what can be done about it; empty for nowhere. */
  readonly choices: string;
  /** It will break off as soon as it shows. */
  readonly failsToShow: boolean;
}

export type AdCalls = {
  /** False when the application isn't known there. */
  initialise: { args: { appId: string }; result: boolean };
  /** Refused with "no_fill" when there is no ad. */
  load: { args: { unitId: string }; result: AdCreative };
};
