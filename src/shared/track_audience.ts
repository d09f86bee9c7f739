/** Those who miss what is heard, and those who know the film. */
export type TrackAudience = "deaf" | "commentary";

const word = (words: string) => new RegExp(`(?<![\\p{L}\\p{N}])(?:${words})(?![\\p{L}\\p{N}])`, "iu");

/** What the label of a sound or subtitle says of them. */
export const audienceMarks: Readonly<Record<TrackAudience, RegExp>> = {
  deaf: word("sdh|cc|hi|hoh|closed captions?|hearing impaired|(?:para )?sordos|malentendants|hörgeschädigte"),
  commentary: word(
    "comment(?:ary|aries|aires?)|comentarios?|kommentar|audio ?descri(?:ption|pción|ção)|descripti(?:on|ve)|descripción",
  ),
};
