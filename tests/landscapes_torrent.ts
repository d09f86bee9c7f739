/*
 * Fetches the text of a magnet link from the sample server and trims it.
 */
import { inject } from "vitest";

export async function magnetOfLandscapes(): Promise<string> {
  const { origin } = new URL(String(inject("sampleSettings").engineUrl));
  return (await (await fetch(`${origin}/media/torrent/paisajes.magnet`)).text()).trim();
}
