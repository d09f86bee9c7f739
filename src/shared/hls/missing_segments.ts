/** Playback goes on behind so many segments that follow one another. When more are missing, the film is. */
export const mostMissingInARow = 3;
