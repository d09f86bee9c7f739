export * from "./decode_subtitle_bytes.ts";
export * from "./load_subtitles.ts";
export * from "./match_video.ts";
export * from "./parse_subtitles.ts";
export * from "./subtitle_source.ts";
export { formatSrtTimestamp } from "./write_srt.ts";
