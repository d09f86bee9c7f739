import { splitSubtitleLines } from "../../../shared/subtitles/subtitle_text.ts";

/** Text between blank lines: `heading` stays as it is, `texts` is what is read aloud. */
export interface SubtitleBlock {
  readonly heading: readonly string[];
  readonly texts: readonly string[];
}

/** Of SRT or WebVTT text. A block without times is all heading. */
export function splitSubtitleBlocks(text: string): SubtitleBlock[] {
  const blocks: SubtitleBlock[] = [];
  let lines: string[] = [];
  const endBlock = () => {
    const texts = lines.findIndex((line) => line.includes("-->")) + 1 || lines.length;
    if (lines.length > 0) blocks.push({ heading: lines.slice(0, texts), texts: lines.slice(texts) });
    lines = [];
  };
  for (const line of splitSubtitleLines(text)) {
    if (line.trim() === "") endBlock();
    else lines.push(line);
  }
  endBlock();
  return blocks;
}

export function joinSubtitleBlocks(blocks: readonly SubtitleBlock[]): string {
  return blocks.map(({ heading, texts }) => `${[...heading, ...texts].join("\n")}\n\n`).join("");
}
