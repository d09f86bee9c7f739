/*
 * Answers requests for a film in ways that go wrong on purpose. An entry of `faults` either writes
 * to the response itself or, through `sendChanged`, gives `send` an altered copy of the film's
 * content. The film comes as a function, so an answer that has no use for it doesn't fetch it.
 * Apart from the table, `expiringAddress` writes a deadline into an address and `sendUntil` holds
 * a request to such a deadline.
 */
import type { IncomingMessage, ServerResponse } from "node:http";
import { Readable, Transform } from "node:stream";
import { setTimeout as wait } from "node:timers/promises";
import { bytesContent, type Content, send } from "./content.ts";

type Fault = {
  title: string;
  answer(request: IncomingMessage, response: ServerResponse, film: () => Promise<Content>): Promise<void>;
};

function refuse(response: ServerResponse): void {
  response.writeHead(403, { "Content-Type": "text/plain" }).end("Forbidden\n");
}

/**
 * Turns a change of content into an answer. `change` returns a new object, or the film as it came,
 * and must not write to the film it is given.
 */
function sendChanged(change: (film: Content, request: IncomingMessage) => Content): Fault["answer"] {
  return async (request, response, film) => send(request, response, change(await film(), request));
}

/** Lets about so many bytes a second through. */
function slowly(source: Readable, bytesPerSecond: number): Readable {
  // Ten pieces a second: at 30,000 bytes a second a step is 3,000 bytes, so a chunk of 65,536 goes
  // out as 22 pieces in about 2.2 seconds. The least step of 1 keeps the loop moving for rates
  // below ten.
  const pieces = async function* () {
    for await (const chunk of source as AsyncIterable<Buffer>) {
      const step = Math.max(1, Math.floor(bytesPerSecond / 10));
      for (let at = 0; at < chunk.length; at += step) {
        yield chunk.subarray(at, at + step);
        await wait(100);
      }
    }
  };
  return Readable.from(pieces());
}

/** Spoils every third block behind the first tenth, so that the film opens and then breaks. */
function spoiled(film: Content, from: number): Transform {
  // Counts from the start of the film and not of the chunk, so a range is spoiled at the same
  // bytes as a full read. With 1,000,000 bytes the damage starts at 100,001, inside block 24, and
  // comes back at block 27, byte 110,592.
  let position = from;
  return new Transform({
    transform(chunk: Buffer, _encoding, done) {
      // The copy keeps the damage out of the buffer that the source handed over.
      const bytes = Buffer.from(chunk);
      for (let at = 0; at < bytes.length; at++, position++) {
        if (position > film.size / 10 && Math.floor(position / 4096) % 3 === 0) bytes[at] = 0xa5;
      }
      done(null, bytes);
    },
  });
}

const page = Buffer.from("<!doctype html><title>Sign in</title><h1>Please sign in to go on</h1>\n");

/** What goes wrong with sources, each under its own name: /media/faults/<name>.mp4. */
export const faults: Record<string, Fault> = {
  dead: { title: "Hangs up without an answer", answer: async (request) => void request.socket.destroy() },
  forbidden: { title: "Always 403", answer: async (_request, response) => refuse(response) },
  page: {
    title: "A web page in place of a film",
    answer: (request, response) => send(request, response, bytesContent(page, "text/html; charset=utf-8")),
  },
  truncated: {
    title: "Ends after two fifths",
    answer: sendChanged((film) => ({ ...film, size: Math.floor(film.size * 0.4), tag: `${film.tag}-cut` })),
  },
  damaged: {
    title: "Opens, then breaks",
    answer: sendChanged((film) => ({ ...film, read: (from, to) => film.read(from, to).pipe(spoiled(film, from)) })),
  },
  shrinking: {
    title: "Is shorter whenever a later part is asked for",
    answer: sendChanged((film, request) => {
      // True for "bytes=500-", but not for "bytes=0-", the suffix form "bytes=-500" or a request
      // without a range.
      const isLaterPart = /^bytes=[1-9]/.test(request.headers.range ?? "");
      return isLaterPart ? { ...film, size: Math.floor(film.size * 0.7), tag: `${film.tag}-short` } : film;
    }),
  },
  hanging: { title: "Never answers", answer: async () => {} },
  stalling: {
    title: "Stops after a moment, and keeps the line open",
    // The header promises the full size, but at most 400,000 bytes follow and the response isn't
    // ended, so the client goes on waiting for the rest. HEAD has no body to wait for and is ended
    // at once.
    answer: async (request, response, film) => {
      const { type, size, read } = await film();
      response.writeHead(200, { "Content-Type": type, "Content-Length": size });
      if (request.method === "HEAD") response.end();
      else for await (const chunk of read(0, Math.min(size, 400_000) - 1)) response.write(chunk);
    },
  },
  slow: {
    title: "30 KB a second",
    answer: sendChanged((film) => ({ ...film, read: (from, to) => slowly(film.read(from, to), 30_000) })),
  },
};

/** An address of a film that holds for a while: `until` is a time in epoch milliseconds. */
export function expiringAddress(film: string, seconds: number): { url: string; expiresAt: number } {
  const expiresAt = Date.now() + seconds * 1000;
  return { url: `${film.replace("/films/", "/expiring/")}?until=${expiresAt}`, expiresAt };
}

/**
 * The deadline is checked once, before the film is fetched: an answer begun in time isn't cut off
 * by it. An `until` that is NaN fails the comparison and is refused.
 */
export async function sendUntil(
  request: IncomingMessage,
  response: ServerResponse,
  until: number,
  film: () => Promise<Content>,
): Promise<void> {
  if (Date.now() < until) await send(request, response, await film());
  else refuse(response);
}
