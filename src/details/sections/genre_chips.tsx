/*
 * Draws genres as small outlined buttons, one for each genre and in the order given.
 * GenreChipsWrap binds each tap to its genre and puts no element around the chips, so their layout
 * is up to the parent.
 */
import { genreSelectionKey } from "../../catalogue/sections/genre_arguments.ts";
import type { GenreRef } from "../../shared/items/index.ts";
import { PillButton } from "../../ui_kit/index.ts";

interface GenreChipProps {
  readonly label: string;
  readonly onTap: () => void;
  readonly viewKey?: string;
}

export function GenreChip({ label, onTap, viewKey }: GenreChipProps) {
  return <PillButton small look="outlined" label={label} viewKey={viewKey} onTap={onTap} />;
}

interface GenreChipsWrapProps {
  readonly genres: readonly GenreRef[];
  readonly onGenre: (genre: GenreRef) => void;
}

export function GenreChipsWrap({ genres, onGenre }: GenreChipsWrapProps) {
  return (
    <>
      {genres.map((genre) => {
        // Serves both as Preact's list key and as viewKey, so two genres of one list must not
        // yield the same value.
        const key = genreSelectionKey(genre);
        return <GenreChip key={key} viewKey={key} label={genre.name} onTap={() => onGenre(genre)} />;
      })}
    </>
  );
}
