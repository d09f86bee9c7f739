/** The device's own volume for media, 0 to 1, apart from the volume of a player: every player is heard through it. */
export interface MediaVolume {
  read(): Promise<number>;
  /** Kept for the next start. */
  set(value: number): Promise<void>;
  /** Players apply what they hear here; told at once with the present value. */
  onChange(listener: (value: number) => void): () => void;
}
