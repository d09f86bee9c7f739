import { join } from "node:path";
import type { Language } from "../catalogue/names.ts";
import { adaptiveList, adaptiveSeconds, segmentSeconds } from "./adaptive_lists.ts";
import { bytesContent, type Content, fileContent, NotThere, typeOf } from "./content.ts";
import { type Edition, openingSeconds, sceneFor } from "./edition.ts";
import type { MediaFolder } from "./media_folder.ts";
import { cuesOf, subtitleFile } from "./subtitles.ts";

const textContent = (text: string, name: string) => bytesContent(Buffer.from(text), typeOf(name));

/** The files of the stream with several qualities and languages. Segments are made when they are asked for. */
export class AdaptiveStream {
  #media: MediaFolder;

  constructor(media: MediaFolder) {
    this.#media = media;
  }

  async find(edition: Edition | null, path: string): Promise<Content> {
    const list = adaptiveList(path);
    if (list !== undefined) return textContent(list, path);
    const [, subtitles] = /^text\/(es|en)\.vtt$/.exec(path) ?? [];
    if (subtitles) {
      const cues = cuesOf(subtitles as Language, adaptiveSeconds, edition);
      return textContent(subtitleFile("vtt", cues), path);
    }
    const [, folder, file] = /^(video-(?:240|480|720)|audio-(?:es|en))\/([\w-]+\.\w+)$/.exec(path) ?? [];
    if (!folder || !file) throw new NotThere();
    return fileContent(join(await this.#media.find(folderOf(edition, folder, file)), file));
  }
}

/** Behind its opening, a title's stream is that of a scene. Sound is the same for all. */
function folderOf(edition: Edition | null, folder: string, file: string): string {
  if (!edition || folder.startsWith("audio")) return `adaptive/${folder}`;
  const isOpening = !(Number.parseInt(file, 10) >= openingSeconds / segmentSeconds);
  return isOpening ? `${edition.name}/adaptive/${folder}` : `streams/${sceneFor(edition.title)}/${folder}`;
}
