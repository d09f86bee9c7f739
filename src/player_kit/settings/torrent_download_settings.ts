/** Whether the player's settings show what concerns downloads of torrents. A TV has no room for them. */
export const torrentDownloadSettings = { areShown: true };
