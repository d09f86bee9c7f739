import type { IncomingMessage, ServerResponse } from "node:http";
import type { MediaService } from "../../media/index.ts";
import type { GatewaySession } from "./gateway_session.ts";
import type { OriginAccess } from "./origin.ts";

/** How the parts that a playlist names are passed on. */
export interface FilmParts {
  /** `find` tells where the part lies, also after the source got another address; null when it is gone. */
  serve(find: () => Promise<string | null>, request: IncomingMessage, response: ServerResponse): Promise<boolean>;
}

/** Where to ask when an origin refuses what is registered under a token. */
export type OtherPlaces = Map<string, (status: number, signal: AbortSignal) => Promise<OtherPlace | null>>;
type OtherPlace = Pick<OriginAccess, "url" | "headers">;

interface FilmPartsOptions {
  readonly media: MediaService;
  readonly otherPlaces: OtherPlaces;
  readonly session: GatewaySession;
}

export function passOnParts({ media, otherPlaces, session }: FilmPartsOptions): FilmParts {
  return {
    async serve(find, request, response) {
      const url = await find();
      if (url === null) return false;
      const { headers, cookies } = session.access;
      const { token } = media.registerFor(session.id, {
        kind: "network",
        url,
        headers: { ...headers },
        cookies,
        contentType: typeOf(url),
      });
      otherPlaces.set(token, async (status, signal) => {
        const other = (await session.waitForRenewal(status, signal)) ? await find() : null;
        return other === null ? null : { url: other, headers: session.access.headers };
      });
      try {
        await media.serve(token, request, response);
      } finally {
        otherPlaces.delete(token);
      }
      return true;
    },
  };
}

const types: Readonly<Record<string, string>> = {
  ts: "video/mp2t",
  m4s: "video/mp4",
  mp4: "video/mp4",
  cmfv: "video/mp4",
  m4a: "audio/mp4",
  cmfa: "audio/mp4",
  aac: "audio/aac",
  vtt: "text/vtt",
  webvtt: "text/vtt",
};

/** Undefined: the origin may say it. */
function typeOf(url: string): string | undefined {
  const extension = /\.(\w+)$/.exec(new URL(url).pathname)?.[1]?.toLowerCase() ?? "";
  return Object.hasOwn(types, extension) ? types[extension] : undefined;
}
