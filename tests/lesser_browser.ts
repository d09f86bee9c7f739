/** What browsers of televisions lack, and browsers elsewhere in the home, which open the page over http. */
export function takeAwayNewerFunctions(): void {
  const missing: readonly (readonly [object, readonly (string | symbol)[]])[] = [
    [URL, ["parse", "canParse"]],
    [Promise, ["withResolvers"]],
    [AbortSignal, ["any"]],
    [Map, ["groupBy"]],
    [Array.prototype, ["toSorted", "toReversed", "toSpliced", "with"]],
    [HTMLElement.prototype, ["popover", "showPopover", "hidePopover", "togglePopover"]],
    [Crypto.prototype, ["randomUUID", "subtle"]],
    [Navigator.prototype, ["clipboard"]],
    [ReadableStream.prototype, ["values", Symbol.asyncIterator]],
  ];
  for (const [owner, names] of missing) for (const name of names) Reflect.deleteProperty(owner, name);
  // Phones may have only this one
  Object.assign(window, { ManagedMediaSource: MediaSource });
  Reflect.deleteProperty(window, "MediaSource");
}
