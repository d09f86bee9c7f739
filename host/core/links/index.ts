/*
 * Answers a link request with a title's page, found by `OutsidePages` over one title service
 * client that both sites share. A failed search is logged and then answered like one without a
 * result, so the asker isn't left waiting.
 */
import { errorText } from "../../../src/shared/log.ts";
import { isSecureAddress } from "../../../src/shared/web_address.ts";
import type { CoreHandlers } from "../core.ts";
import { TmdbClient, type TmdbOptions } from "../tmdb/client.ts";
import { OutsidePages, type OutsideSites } from "./outside_pages.ts";

export interface Links {
  readonly handlers: Pick<CoreHandlers, "ResolveExternalLinkReq">;
  close(): Promise<void>;
}

const limitMs = 15_000;

/** Finds a title's page on an outside site. An empty address says that there is none. */
export function createLinks(options: TmdbOptions & OutsideSites): Links {
  const client = new TmdbClient(options);
  const pages = new OutsidePages(client, options);
  const closed = new AbortController();
  return {
    handlers: {
      async ResolveExternalLinkReq({ id, query }, connection) {
        let page = null;
        try {
          // Whichever comes first aborts the review site's id lookup: closing, the connection's
          // own signal or the 15 seconds.
          const signal = AbortSignal.any([closed.signal, connection.signal, AbortSignal.timeout(limitMs)]);
          page = query.site === "imdb" ? await pages.imdb(query) : await pages.filmaffinity(query, signal);
        } catch (error) {
          connection.log(`No ${query.site} page found: ${errorText(error)}`);
        }
        // The application opens nothing else.
        if (page && !isSecureAddress(page.url)) page = null;
        // Pages are found by id and not by likeness, so the score is 1 or, without a page, null.
        connection.send("ResolveExternalLinkResp", {
          id,
          url: page?.url ?? "",
          source: page?.source ?? "",
          score: page ? 1 : null,
        });
      },
    },
    async close() {
      closed.abort();
      client.close();
    },
  };
}
