import { createServer, type IncomingMessage, type ServerResponse } from "node:http";
import type { AddressInfo } from "node:net";

export interface WebService {
  readonly url: string;
  /** Paths with queries, in the order of their arrival. */
  readonly asked: string[];
  close(): Promise<void>;
}

/** A web server on a free port, for tests. An answer that is never ended is a service that hangs. */
export async function webService(
  answer: (address: URL, response: ServerResponse, request: IncomingMessage) => void,
): Promise<WebService> {
  const asked: string[] = [];
  const server = createServer((request, response) => {
    asked.push(request.url!);
    answer(new URL(request.url!, "http://service"), response, request);
  });
  await new Promise<void>((resolve) => server.listen(0, "127.0.0.1", resolve));
  return {
    url: `http://127.0.0.1:${(server.address() as AddressInfo).port}`,
    asked,
    async close() {
      server.closeAllConnections();
      await new Promise((resolve) => server.close(resolve));
    },
  };
}
