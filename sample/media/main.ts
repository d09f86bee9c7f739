/*
 * Runs a small web server on the loopback address. "/" gives a list of links built once from the
 * catalogue; other paths go to the media routes, and what those don't handle gets a 404.
 */
import { createServer } from "node:http";
import type { AddressInfo } from "node:net";
import { mediaCatalogue, mediaRoutes } from "./index.ts";

/* Serves the sample media alone, for trying them out: node sample/media/main.ts [data folder] [port] */

const [dataDir = "data/sample", port = "0"] = process.argv.slice(2);
const media = mediaRoutes(dataDir);

const list = mediaCatalogue
  .map(({ path, kind, title }) => `<li><a href="${path}">${title}</a> <small>${kind}</small></li>`)
  .join("");
const page = `<!doctype html><meta charset="utf-8"><title>Sample media</title><ul>${list}</ul>`;

const server = createServer(async (request, response) => {
  const path = (request.url ?? "/").split("?")[0]!;
  if (path === "/") response.writeHead(200, { "Content-Type": "text/html" }).end(page);
  else if (!(await media.handle(request, response, path))) response.writeHead(404).end();
});
// Port 0 lets the system pick a free one, so the address printed is read back from the server.
server.listen(Number(port), "127.0.0.1", () => {
  console.log(`http://127.0.0.1:${(server.address() as AddressInfo).port}/`);
});
for (const signal of ["SIGINT", "SIGTERM"] as const) {
  process.on(signal, async () => {
    // Awaited because `process.exit` drops whatever is still pending.
    await media.close();
    process.exit();
  });
}
