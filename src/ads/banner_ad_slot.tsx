interface BannerAdSlotProps {
  /** The name of the place, such as "details". */
  readonly placement: string;
  readonly margin?: number;
}

/** A place for a banner. No ad network is built in yet, so it takes no room. */
export function BannerAdSlot(_: BannerAdSlotProps) {
  return null;
}
