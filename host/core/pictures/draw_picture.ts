import { execFile } from "node:child_process";
import { fileURLToPath } from "node:url";
import { promisify } from "node:util";
import type { PictureLimits } from "./fit_picture.ts";

const program = fileURLToPath(new URL("./drawing_process.ts", import.meta.url));
const limitMs = 5000;

/** Whether the bytes are an SVG picture, packed or not: instructions for drawing one. */
export function isDrawing(bytes: Uint8Array): boolean {
  const start = Buffer.from(bytes.buffer, bytes.byteOffset, Math.min(bytes.length, 1000));
  return (start[0] === 0x1f && start[1] === 0x8b) || /<svg/i.test(start.toString("latin1"));
}

/**
 * An SVG picture within the limits, drawn in a process of its own: a short one can ask for hours of work, which nothing
 * but the end of its process stops.
 */
export async function drawPicture(bytes: Uint8Array, limits: PictureLimits, signal: AbortSignal): Promise<Uint8Array> {
  const drawing = promisify(execFile)(process.execPath, [program, JSON.stringify(limits), String(limitMs)], {
    encoding: "buffer",
    maxBuffer: Number.POSITIVE_INFINITY,
    killSignal: "SIGKILL",
    timeout: limitMs,
    signal,
  });
  // It may end before it has read everything.
  drawing.child.stdin!.on("error", () => {}).end(bytes);
  return (await drawing).stdout;
}
