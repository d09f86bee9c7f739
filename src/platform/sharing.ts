export interface SharedContent {
  readonly text: string;
  readonly subject?: string;
  readonly title?: string;
  /** Offered as a file where there is no share sheet. */
  readonly fileName?: string;
}

export interface Sharing {
  /** "copied": no share sheet here, so the text lies on the clipboard and is offered as a file. */
  share(content: SharedContent): Promise<"shared" | "copied" | "dismissed">;
  copy(text: string): Promise<boolean>;
  /**
   * In an outside application; http, https and mailto only. On a TV, web pages open inside this one. False when nothing
   * opened.
   */
  openOutside(address: string): Promise<boolean>;
  /**
   * A browser tab in front, or a page of this application on a TV; opened at the tap and given its address later; `close`
   * when there is none after all.
   */
  openTab(): { show(address: string): void; close(): void };
}
