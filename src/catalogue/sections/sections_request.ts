import { noteEngineFault } from "../../content_engine/requests/engine_fault.ts";
import { requestEngineData } from "../../content_engine/requests/engine_request.ts";
import { find } from "../../services/registry.ts";
import { dataMainFromJson, dataMainToJson, filterItemToJson } from "../../shared/items/index.ts";
import type { DataMain, FilterItem } from "../../shared/messages/index.ts";

/** Which page a sections page shows. */
export interface SectionsRequest {
  readonly siteId: string;
  /** What is known of the page before the first answer; an empty record for a site's home. */
  readonly page: DataMain;
  /** For a genre that is looked up by its id. */
  readonly genre?: { readonly genreId?: number; readonly categoryId?: number; readonly catalogV3?: boolean };
}

const answerTimeoutMs = 30_000;

export function requestPage({ siteId, page, genre }: SectionsRequest, signal: AbortSignal): Promise<DataMain> {
  return ask("getDataMain", { dataMain: dataMainToJson(page), idSite: siteId, ...genre }, signal);
}

/** Late sections, those that a filter leaves, or the entries of a further page. `startPage`: null for the first. */
export function requestSections(
  { siteId, genre }: SectionsRequest,
  page: DataMain,
  filter: FilterItem | null,
  startPage: number | null,
  signal: AbortSignal,
): Promise<DataMain> {
  const args = {
    dataMain: dataMainToJson({ ...page, startPage }),
    idSite: siteId,
    ...genre,
    filterItemSelected: filterItemToJson(filter),
  };
  return ask("getSectionsDatamain", args, signal);
}

async function ask(method: string, args: unknown, signal: AbortSignal): Promise<DataMain> {
  const limited = AbortSignal.any([signal, AbortSignal.timeout(answerTimeoutMs)]);
  const { titleIds } = find("catalogueSearchService");
  void titleIds.prepare();
  const answer = await requestEngineData({ method, args }, limited);
  if (answer === null) throw new Error(`${method} gave no answer`);
  const page = readPage(method, answer);
  const sections = page.sections.map(async (section) => ({ ...section, items: await titleIds.ofSite(section.items) }));
  return { ...page, sections: await Promise.all(sections) };
}

function readPage(method: string, answer: unknown): DataMain {
  try {
    return dataMainFromJson(answer);
  } catch (error) {
    noteEngineFault(`The answer of ${method} can't be read`, error);
    throw error;
  }
}
