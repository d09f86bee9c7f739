import { platform } from "../platform/index.ts";

/** In an outside application. False when nothing opened. */
export async function openUriExternally(address: string): Promise<boolean> {
  try {
    return await platform().sharing.openOutside(address);
  } catch {
    return false;
  }
}
