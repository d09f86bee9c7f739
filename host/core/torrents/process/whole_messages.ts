import type { Wire } from "./library.ts";

/**
 * Completes the message that the peer's last data broke off in before the rest is looked at. The library would copy all
 * that comes, four times as much, for the sake of that one.
 */
export function completeMessages(wire: Wire): void {
  const take = wire._write;
  wire._write = function takeApart(data, done) {
    const missing = this._parserSize - this._bufferSize;
    if (this._bufferSize === 0 || missing <= 0 || missing >= data.length) return take.call(this, data, done);
    take.call(this, data.subarray(0, missing), () => take.call(this, data.subarray(missing), done));
  };
}
