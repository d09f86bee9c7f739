import { type HttpClient, platform } from "../../platform/index.ts";

declare module "../../services/registry.ts" {
  interface Services {
    httpClient: HttpClient;
  }
}

/** The client that the services share. `connect` makes the connection; certificates are verified there. */
export function createAppHttpClient(connect: () => HttpClient = () => platform().createHttpClient()): HttpClient {
  return connect();
}
