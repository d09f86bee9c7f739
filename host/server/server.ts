import { createServer, type IncomingMessage, type ServerResponse } from "node:http";
import type { AddressInfo } from "node:net";
import { resolve } from "node:path";
import type { ChannelPeer } from "../../src/shared/host_protocol/index.ts";
import { errorText } from "../../src/shared/log.ts";
import { pageKeyName } from "../../src/shared/page_key.ts";
import { Doors, hostAndPort, reachableNames } from "./doors.ts";
import { servePageFile } from "./page_files.ts";
import { PageSocket, type PageWork } from "./page_socket.ts";
import type { Routes } from "./routes.ts";

export interface HostServerOptions {
  /** 0 takes any free port. */
  readonly port: number;
  readonly listenAddress: string;
  readonly secret: string;
  readonly pageFolder: string;
  log(line: string): void;
  /** A browser has come by the opening address. */
  onLetIn?(): void;
}

/** What the server serves; asked for when the port is taken. */
export interface Served {
  readonly routes: Routes;
  beginPage(peer: ChannelPeer): PageWork;
}

export interface HostServer {
  readonly port: number;
  /** Without a slash at the end. */
  readonly origin: string;
  close(): Promise<void>;
}

const everyAnswer: Readonly<Record<string, string>> = {
  "Content-Security-Policy": [
    "default-src 'self'",
    "img-src 'self' blob: data:",
    "media-src 'self' blob: data:",
    "font-src 'self' data:",
    "style-src 'self' 'unsafe-inline'",
    "worker-src 'self' blob:",
    "connect-src 'self' blob: data:",
    "frame-src http: https:",
    "object-src 'none'",
    "base-uri 'none'",
    "form-action 'none'",
    "frame-ancestors 'none'",
  ].join("; "),
  "Cross-Origin-Resource-Policy": "same-origin",
  "Referrer-Policy": "no-referrer",
  "X-Content-Type-Options": "nosniff",
};

/** Page, WebSocket and bulk data on one port. */
export async function startServer(options: HostServerOptions, serve: () => Served): Promise<HostServer> {
  const { listenAddress, log } = options;
  const server = createServer();
  await new Promise<void>((listening, failed) => {
    server.once("error", failed);
    server.listen(options.port, listenAddress, () => {
      server.off("error", failed);
      listening();
    });
  });
  // Nothing may be awaited between here and the listeners below: a request that finds none is never answered.
  let served: Served;
  try {
    served = serve();
  } catch (error) {
    await new Promise((closed) => server.close(closed));
    throw error;
  }
  const { port } = server.address() as AddressInfo;
  const doors = new Doors(options.secret, listenAddress, port);
  const pages = new PageSocket((peer) => served.beginPage(peer), log);
  const pageFolder = resolve(options.pageFolder);

  const answer = async (request: IncomingMessage, response: ServerResponse) => {
    for (const [name, value] of Object.entries(everyAnswer)) response.setHeader(name, value);
    const url = URL.parse(request.url ?? "/", "http://host");
    if (!url) return refuse(response, 400, "This address can't be read.");
    if (url.pathname === "/open") {
      const kept = request.method === "GET" && doors.letIn(request, url.searchParams.get("key") ?? "");
      if (!kept) return refuse(response, 403, "This address is no longer good. Run `npm start` for a new one.");
      sendKeys(response, kept);
      options.onLetIn?.();
      return;
    }
    const refusal = doors.refusal(request);
    if (refusal) return refuse(response, 403, refusal);
    if (await served.routes.handle(request, response, url)) return;
    if (await servePageFile(pageFolder, request, response, url)) return;
    refuse(response, 404, "There is nothing here.");
  };

  server.on("request", (request, response) => {
    answer(request, response).catch((error: unknown) => {
      log(`${request.method} failed: ${errorText(error)}`);
      if (response.headersSent) response.destroy();
      else refuse(response, 500, "Lumora could not answer.");
    });
  });
  server.on("upgrade", (request, socket, head) => {
    socket.on("error", () => socket.destroy());
    const url = URL.parse(request.url ?? "/", "http://host");
    if (url?.pathname !== "/link" || doors.refusal(request)) {
      socket.end("HTTP/1.1 403 Forbidden\r\nConnection: close\r\nContent-Length: 0\r\n\r\n");
      return;
    }
    pages.upgrade(request, socket, head, (page) =>
      pages.accept(page, url.searchParams.get("page") ?? "", url.searchParams.has("back")),
    );
  });

  return {
    port,
    origin: `http://${hostAndPort(reachableNames(listenAddress)[0]!, port)}`,
    async close() {
      const closed = new Promise((done) => server.close(done));
      pages.close();
      server.closeAllConnections();
      await closed;
    },
  };
}

/**
 * Has the browser keep its keys and leads on to the page. A script of this page does so, not a redirect: after a link in
 * another site's page the browser would withhold the cookie from a redirected request.
 */
function sendKeys(response: ServerResponse, { cookie, pageKey }: { cookie: string; pageKey: string }): void {
  response.writeHead(200, {
    "Set-Cookie": cookie,
    "Cache-Control": "no-store",
    "Content-Type": "text/html; charset=utf-8",
    "Content-Security-Policy": "default-src 'none'; img-src 'self'; script-src 'unsafe-inline'",
  });
  // Without an icon of its own the browser would look for one that isn't there.
  const head = '<title>Lumora</title><link rel="icon" href="/icon.svg">';
  const script = `localStorage.setItem("${pageKeyName}", "${pageKey}"); location.replace("/");`;
  response.end(`<!doctype html>${head}<script>${script}</script>`);
}

function refuse(response: ServerResponse, status: number, text: string): void {
  response.writeHead(status, { "Content-Type": "text/plain; charset=utf-8", "Cache-Control": "no-store" });
  response.end(`${text}\n`);
}
