/** Media types under which playlists are served. */
export const hlsType = "application/vnd.apple.mpegurl";
export const dashType = "application/dash+xml";
