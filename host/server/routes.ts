import type { IncomingMessage, ServerResponse } from "node:http";

/** Answers false, having done nothing, when the address isn't its own. */
export type RouteHandler = (request: IncomingMessage, response: ServerResponse, url: URL) => Promise<boolean>;

/** Addresses beside the page's own files. Whoever reaches a handler was let in already. */
export class Routes {
  readonly #handlers: { prefix: string; handler: RouteHandler }[] = [];

  /** `prefix` begins and ends with a slash. */
  mount(prefix: string, handler: RouteHandler): void {
    this.#handlers.push({ prefix, handler });
  }

  async handle(request: IncomingMessage, response: ServerResponse, url: URL): Promise<boolean> {
    for (const { prefix, handler } of this.#handlers) {
      if (url.pathname.startsWith(prefix) && (await handler(request, response, url))) return true;
    }
    return false;
  }
}
