import { platform } from "../../platform/index.ts";
import { pathOfFileAddress } from "../../shared/file_address.ts";
import { decodeSubtitleBytes } from "../../shared/subtitles/decode_subtitle_bytes.ts";
import { webAddress } from "../../shared/web_address.ts";
import { downloadSubtitle, largestDownload } from "./download_subtitle.ts";

/** `location`: an address, a path, or the address of a file on the device. Null: no file lies there. */
export async function readSubtitleFile(
  location: string,
  headers: Readonly<Record<string, string>> = {},
): Promise<string | null> {
  const address = webAddress(location);
  if (address) return decodeSubtitleBytes((await downloadSubtitle(address.href, headers)).bytes);
  const { files } = platform();
  const path = pathOfFileAddress(location);
  const status = await files.status(path);
  if (status === null) return null;
  if (status.size > largestDownload) throw new Error("The file is too long for a subtitle");
  return decodeSubtitleBytes(await files.read(path));
}
