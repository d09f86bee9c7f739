/*
 * Reads the picture service's JSON into a list of distinct photo paths and adds the credit's photo
 * for the gallery. Unreadable JSON gives an empty list and a log entry, so callers need not catch
 * anything.
 */
import { isJsonObject, parseJson } from "../../shared/json/ordered_json.ts";
import { errorText, log } from "../../shared/log.ts";

/** Paths on the picture service, those with most votes first. `text` is the service's own JSON. */
export function parsePersonImages(text: string | null, personId: number): string[] {
  if (!text) return [];
  try {
    const answer = parseJson(text);
    // An answer about another person counts as no pictures.
    if (!isJsonObject(answer) || answer.id !== personId || !Array.isArray(answer.profiles)) return [];
    // One malformed entry throws and costs the whole list. Photos with equal votes keep the
    // service's order.
    const photos = answer.profiles.map(readPhoto).sort((a, b) => b.votes - a.votes);
    return distinctPaths(photos.map(({ path }) => path));
  } catch (error) {
    log(`Invalid TMDB image response for person ${personId} ${errorText(error)}`);
    return [];
  }
}

function readPhoto(profile: unknown): { readonly path: unknown; readonly votes: number } {
  if (!isJsonObject(profile)) throw new Error("A photo is no object");
  // A photo without a count is treated as having 0 votes.
  const votes = profile.vote_count ?? 0;
  if (typeof votes !== "number") throw new Error("A photo's votes are no number");
  return { path: profile.file_path, votes: Math.trunc(votes) };
}

/** The person's photos, with the one of the credit among them. */
export function personGallery(images: readonly string[], creditPath: string | null): string[] {
  // The credit's photo goes last: after "/a" and "/b", a credit with "/b" adds nothing, and one
  // with "/c" ends the list.
  return distinctPaths([...images, creditPath]);
}

function distinctPaths(paths: readonly unknown[]): string[] {
  const texts = paths.flatMap((path) => (typeof path === "string" ? path.trim() : []));
  // A `Set` keeps the first of equal paths in its place, so the order by votes survives.
  return [...new Set(texts.filter(Boolean))];
}
