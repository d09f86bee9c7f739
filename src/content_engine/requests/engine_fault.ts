import { channelNames, platform } from "../../platform/index.ts";
import { errorText, log } from "../../shared/log.ts";

/** Something that the engine script gave can't be read. The terminal says so too, for whoever writes the script. */
export function noteEngineFault(what: string, error: unknown): void {
  const text = `${what}: ${errorText(error)}`;
  log(text);
  platform()
    .channel(channelNames.application)
    .invoke("noteEngineFault", { text })
    .catch(() => {});
}
