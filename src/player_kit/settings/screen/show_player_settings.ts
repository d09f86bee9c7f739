/** The players' common settings and storage, over the current screen. Ends when they are closed. */
export async function showPlayerSettings({ isOverFilm = false } = {}): Promise<void> {
  const { showPlayerSettingsDialog } = await import("./player_settings_dialog.tsx");
  await showPlayerSettingsDialog(isOverFilm);
}
