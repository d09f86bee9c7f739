/*
 * Asks for a search text in a dialog, then hands it to the seasons controller and waits for that
 * search to end.
 */
import { signal } from "@preact/signals";
import { CancelButton, PillButton, pick, SearchIcon, showDialog, TextField } from "../../ui_kit/index.ts";
import { searchHint } from "../seasons/season_texts.ts";
import type { SeasonsEpisodesController } from "../seasons/seasons_episodes_controller.ts";

/** Ends when the found episodes are there; false when nothing was searched for. */
export async function showEpisodeSearch(seasons: SeasonsEpisodesController): Promise<boolean> {
  // Starts with the current query, so reopening the dialog shows the last search. The field and
  // the buttons are rendered apart and share the text through this signal.
  const text = signal(seasons.query.value);
  const title = pick("Buscar episodio", "Search episode");
  const dialog = showDialog<string>({
    title,
    maxWidth: 568,
    content: ({ close }) => (
      <TextField
        kind="search"
        autofocus
        label={title}
        placeholder={searchHint()}
        leading={<SearchIcon size={20} aria-hidden="true" />}
        value={text.value}
        onInput={(value) => {
          text.value = value;
        }}
        onSubmit={(value) => close(value)}
      />
    ),
    actions: ({ close }) => (
      <>
        <CancelButton onTap={() => close()} />
        <PillButton look="filled" icon={SearchIcon} label={pick("Buscar", "Search")} onTap={() => close(text.value)} />
      </>
    ),
  });
  const wanted = await dialog.result;
  // Null means closed without a text. An empty text that was submitted isn't null and is searched
  // for as well.
  if (wanted === null) return false;
  await seasons.submitEpisodeQuery(wanted);
  return true;
}
