import { type CodecContext, FFmpegError } from "node-av";

/** Sets options on the encoder itself: given as a list they are freed twice when it is opened without waiting. */
export function setOptions(context: CodecContext, options: Record<string, string | number>): void {
  for (const [name, value] of Object.entries(options)) {
    FFmpegError.throwIfError(context.setOption(name, `${value}`), `encoder option ${name}`);
  }
}
