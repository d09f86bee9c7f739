/** What a receiver was told to play. Times in milliseconds. */
export interface Film {
  readonly url: string;
  readonly mimeType: string;
  readonly title: string;
  readonly line: string;
  readonly positionMs: number;
  readonly subtitle: { readonly url: string; readonly mimeType: string; readonly language: string } | null;
  /** Those inside the film that are on by default. */
  readonly showsOwnSubtitles: boolean;
  /** Whether it reads like a page, which needs the origin's permission, or like a device of its own. */
  readonly readsAs: "page" | "device";
}

/** How it goes, as the player sees it. */
export interface FilmStatus {
  readonly playback: "loading" | "buffering" | "playing" | "paused" | "ended" | "failed";
  readonly positionMs: number;
  /** Null for what has no end, or while it isn't known. */
  readonly durationMs: number | null;
  /** Why it failed. */
  readonly reason?: string;
}

export interface Volume {
  /** 0 to 1. */
  readonly level: number;
  readonly muted: boolean;
}

/** From the process to the page that is its screen. `film` counts the films. */
export type ToScreen =
  | {
      readonly kind: "welcome";
      readonly name: string;
      readonly volume: Volume;
      /** What the address of a film is added to when a device would read it. */
      readonly through: string;
    }
  | { readonly kind: "show"; readonly film: number; readonly content: Film }
  | { readonly kind: "play" | "pause" | "clear"; readonly film: number }
  | { readonly kind: "seek"; readonly film: number; readonly positionMs: number }
  | { readonly kind: "volume"; readonly volume: Volume };

export interface FromScreen {
  readonly film: number;
  readonly status: FilmStatus;
}
