import type { ItemBox } from "../messages/index.ts";
import { inNameLanguage } from "./name_language.ts";

const episodeSuffix = /-\d+x\d+$/i;

/** The id of an episode's series; that of anything else stays. */
export function withoutEpisodeSuffix(id: string): string {
  return id.replace(episodeSuffix, "");
}

export function detailsRoutePath(id: string): string {
  return `/details/${id}`;
}

/** For what must survive a change of site or source, such as kept subtitle translations. */
export function itemIdentityKey(item: ItemBox): string {
  const base = titleIdentityKey(item);
  if (item.season !== null && item.episode !== null) return `${base}:${item.season}x${item.episode}`;
  return item.type === "episode" ? `${base}:${item.id}` : base;
}

/** The same for all episodes of a series. */
export function titleIdentityKey({ id, idTmdb, type }: ItemBox): string {
  return `${type === "movie" ? "movie" : "tv"}:${idTmdb === null ? `id:${withoutEpisodeSuffix(id)}` : `tmdb:${idTmdb}`}`;
}

/** The id of a title that comes from no site but from a person's list. A film and a series can share a TMDB id. */
export function idWithoutSite(type: ItemBox["type"], idTmdb: number): string {
  return `tmdb-${type === "movie" ? "movie" : "tv"}-${idTmdb}`;
}

/** Under this id watch progress and history are kept. */
export function progressItemId(item: ItemBox): string {
  if (item.type !== "episode" || item.id.includes("||")) return item.id;
  return `${item.id}||${item.season}x${item.episode}`;
}

/** "T1 · E2", or "S1 · E2" in English, for an episode with both numbers. */
export function episodeShortLabel(item: ItemBox | null): string | null {
  if (item?.type !== "episode" || item.season === null || item.episode === null) return null;
  return `${inNameLanguage("T", "S")}${item.season} · E${item.episode}`;
}

export function sameItemOrEpisode(a: ItemBox, b: ItemBox | null): boolean {
  if (!b) return false;
  if (a.id !== "" && a.id === b.id) return true;
  return a.season !== null && a.episode !== null && a.season === b.season && a.episode === b.episode;
}

export function sameTitle(a: ItemBox, b: ItemBox): boolean {
  if (a.idTmdb !== null && b.idTmdb !== null) return a.idTmdb === b.idTmdb;
  return withoutEpisodeSuffix(a.id) === withoutEpisodeSuffix(b.id);
}
