import { type MediaDownloadResource, type ResourceRole, wholeFile } from "../../../shared/downloads/download_task.ts";
import type { MediaTrack } from "../analysis/media_analysis.ts";
import { mediaFileExtension, sanitizeFileName } from "./file_names.ts";

/** The folder of one download, in which no two files get the same name. */
export class PlanFolder {
  readonly path: string;
  readonly #taken = new Set<string>();

  constructor(path: string) {
    this.path = path;
  }

  /** `name`: without the extension, perhaps in a folder of its own. */
  resource(
    name: string,
    extension: string,
    given: { readonly role: ResourceRole; readonly selector: string } & Partial<MediaDownloadResource>,
  ): MediaDownloadResource {
    const fileName = this.#free(name, extension);
    return {
      path: this.pathOf(fileName),
      fileName,
      sources: [],
      hlsPlaylistUrl: null,
      hlsManifest: null,
      estimatedBytes: 0,
      names: null,
      ...given,
    };
  }

  /** A subtitle that stays a file beside the film. */
  sidecar({ label, url, mimeType }: MediaTrack): MediaDownloadResource {
    const extension = mediaFileExtension(url, mimeType, "vtt");
    return this.resource(sidecarName(label), extension, {
      role: "subtitle",
      selector: "none",
      sources: [wholeFile(url)],
    });
  }

  /** Where the film is merged: never over one of its parts. */
  outputPath(fileName: string): string {
    const [, name, extension] = /^(.*)\.([^.]*)$/.exec(fileName)!;
    return this.pathOf(this.#free(name!, extension!));
  }

  pathOf(fileName: string): string {
    return `${this.path}/${fileName}`;
  }

  #free(name: string, extension: string): string {
    for (let number = 1; ; number++) {
      const fileName = `${name}${number > 1 ? ` ${number}` : ""}.${extension}`;
      if (this.#taken.has(fileName.toLowerCase())) continue;
      this.#taken.add(fileName.toLowerCase());
      return fileName;
    }
  }
}

export function sidecarName(label: string): string {
  return `subtitles/${sanitizeFileName(label)}`;
}
