export { MediaFault } from "./media_fault.ts";
export { createMediaService, type MediaService, type MediaServiceOptions } from "./media_service.ts";
export type { FilmPieces } from "./playback/film_pieces.ts";
