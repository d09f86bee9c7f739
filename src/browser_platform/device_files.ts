/*
 * Answers the player channel's calls in which the user picks a file or folder. Paths on the host
 * are chosen with `choosePath` and then passed to the folders channel, which grants, opens or
 * saves. Subtitles to load come from the browser's own file picker instead and are returned as
 * bytes. Where the user can back out of a choice that has a result, that result is null.
 */
import { channelNames } from "../shared/channel_names.ts";
import type { Handlers, PagePeer } from "../shared/channels/index.ts";
import type { ChoosingCalls } from "../shared/channels/player.ts";
import { PlatformError } from "../shared/host_protocol/index.ts";
import { subtitleExtensions } from "../shared/subtitles/files/subtitle_file_names.ts";
import { pick } from "../ui_kit/index.ts";
import { choosePath } from "./folder_chooser.tsx";

/** In bytes, of what is picked for its content. */
const largestFile = 32 * 1024 * 1024;

/** The calls of the player channel in which the user chooses something. */
export function createDeviceFileHandlers(peer: PagePeer): Handlers<ChoosingCalls> {
  return {
    async pickDownloadDirectory({ initialPath }) {
      const title = pick("Carpeta para las descargas", "Folder for downloads");
      const path = await choosePath(peer, { title, show: "folders", path: initialPath });
      // The grant is asked for only once a folder is chosen; backing out leaves things as they
      // were.
      return path === null ? null : { uri: await peer.call(channelNames.folders, "grant", { path, use: "downloads" }) };
    },

    async pickMediaFile({ torrentOnly, preferRecent }) {
      const title = torrentOnly
        ? pick("Elige un archivo .torrent", "Choose a .torrent file")
        : pick("Elige un video o una canción", "Choose a video or a song");
      const opened = preferRecent ? await peer.call(channelNames.folders, "granted", { use: "file" }) : [];
      // Cuts the last part off the last opened path, with either kind of slash: "/films/a.mkv"
      // starts the chooser in "/films". With nothing opened before, `start` stays undefined.
      const start = opened.at(-1)?.replace(/[/\\][^/\\]*$/, "");
      const path = await choosePath(peer, { title, show: torrentOnly ? "torrents" : "media", path: start });
      return path === null ? null : peer.call(channelNames.folders, "open", { path });
    },

    pickSubtitleFile: () => pickBrowserFile([...subtitleExtensions, "zip"]),

    async saveSubtitleFile({ name, bytes }) {
      const title = pick("Guardar el subtítulo en", "Save the subtitle in");
      const folder = await choosePath(peer, { title, show: "folders" });
      return folder === null ? null : peer.call(channelNames.folders, "save", { folder, name, bytes });
    },

    /** Without a file manager, as on a television, the folder is shown here. */
    async openDownloadDirectory(args) {
      try {
        await peer.call(channelNames.player, "openDownloadDirectory", args);
      } catch (error) {
        // Only a missing file manager leads to the chooser; other failures go on to the caller.
        if (!(error instanceof PlatformError) || error.code !== "no_file_manager") throw error;
        await choosePath(peer, { title: pick("Descargas", "Downloads"), show: "media", path: args.path });
      }
    },
  };
}

/**
 * Wraps a file input in a promise that settles on a choice, a cancel or a read error.
 */
function pickBrowserFile(extensions: readonly string[]): Promise<{ name: string; bytes: Uint8Array } | null> {
  return new Promise((resolve, reject) => {
    const input = document.createElement("input");
    input.type = "file";
    // The default separator of `join` is the comma that `accept` expects, as in ".srt,.zip".
    input.accept = extensions.map((extension) => `.${extension}`).join();
    input.onchange = () => {
      const file = input.files?.[0];
      if (!file) return resolve(null);
      // Whoever takes a film for its subtitle learns that it is too long, without all of it being read
      file
        .slice(0, largestFile + 1)
        .arrayBuffer()
        .then((content) => resolve({ name: file.name, bytes: new Uint8Array(content) }), reject);
    };
    // Without this the caller would wait forever after the picker is dismissed.
    input.oncancel = () => resolve(null);
    input.click();
  });
}
