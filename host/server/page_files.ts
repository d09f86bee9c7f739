/*
 * Answers GET and HEAD requests from a folder of built files, read from disk each time. The
 * address becomes a path within the folder, and the first form of that file that the browser
 * accepts and that can be read is sent. True means that the response has been ended; false means
 * that nothing was written, so the caller can still answer.
 */
import { readFile } from "node:fs/promises";
import type { IncomingMessage, ServerResponse } from "node:http";
import { extname, resolve, sep } from "node:path";

/**
 * Also the list of what may be sent: a file with another ending is passed over.
 */
const types: Readonly<Record<string, string>> = {
  ".html": "text/html; charset=utf-8",
  ".js": "text/javascript; charset=utf-8",
  ".css": "text/css; charset=utf-8",
  ".json": "application/json",
  ".webmanifest": "application/manifest+json",
  ".svg": "image/svg+xml",
  ".png": "image/png",
  ".jpg": "image/jpeg",
  ".webp": "image/webp",
  ".ico": "image/x-icon",
  ".woff2": "font/woff2",
  ".woff": "font/woff",
  ".txt": "text/plain; charset=utf-8",
};

/**
 * In order of preference.
 */
const compressed = [
  { encoding: "br", ending: ".br" },
  { encoding: "gzip", ending: ".gz" },
];

/** Serves the built page. An address that is a place inside the application gets the page itself. */
export async function servePageFile(
  folder: string,
  request: IncomingMessage,
  response: ServerResponse,
  url: URL,
): Promise<boolean> {
  if (request.method !== "GET" && request.method !== "HEAD") return false;
  const path = pathInside(folder, url.pathname);
  if (path && types[extname(path)] && (await sendFile(path, request, response))) return true;
  // A page load of an unknown address gets the application, while a script or picture that is
  // missing gets false.
  const isNavigation = request.headers.accept?.includes("text/html") ?? false;
  return isNavigation && sendFile(resolve(folder, "index.html"), request, response);
}

function pathInside(folder: string, pathname: string): string | null {
  try {
    // The dot makes the address relative to the folder. Decoding can bring forth new slashes and
    // dots, so the check comes after resolving. `folder` must be absolute and without a separator
    // at its end.
    const path = resolve(folder, `.${decodeURIComponent(pathname)}`);
    return path.startsWith(folder + sep) && !path.includes("\0") ? path : null;
  } catch {
    // Malformed escapes such as "%zz" make the decoding throw.
    return null;
  }
}

async function sendFile(path: string, request: IncomingMessage, response: ServerResponse): Promise<boolean> {
  const accepted = request.headers["accept-encoding"] ?? "";
  const forms = compressed.filter(({ encoding }) => accepted.includes(encoding));
  // The plain file comes last, for when no compressed form is accepted or present.
  for (const { encoding, ending } of [...forms, { encoding: null, ending: "" }]) {
    const content = await readFile(path + ending).catch(() => null);
    if (!content) continue;
    // The type follows the name without the added ending, so "app.js.br" goes out as JavaScript.
    response.writeHead(200, {
      "Content-Type": types[extname(path)],
      "Content-Length": content.length,
      // Names under parts/ carry a digest of their content.
      "Cache-Control": path.includes(`${sep}parts${sep}`) ? "private, max-age=31536000, immutable" : "no-cache",
      Vary: "Accept-Encoding",
      ...(encoding && { "Content-Encoding": encoding }),
    });
    response.end(request.method === "HEAD" ? undefined : content);
    return true;
  }
  return false;
}
