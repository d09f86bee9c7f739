/** Tells a source that is at fault from a line that is gone. Whoever is about to give up a source or a download asks first. */
export interface LineWatch {
  /**
   * Whether nothing outside the local network can be reached; may take some seconds to find out. `address`: of the source
   * that doesn't answer as it should, if it is about one.
   */
  isGone(address?: string | null): Promise<boolean>;
  /** Ends as soon as something outside answers again; at once when the line isn't gone. */
  back(signal?: AbortSignal): Promise<void>;
}

/** For those who have nobody to ask. */
export const steadyLine: LineWatch = { isGone: async () => false, back: async () => {} };
