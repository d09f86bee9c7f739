import { useSignal } from "@preact/signals";
import type { ComponentChildren } from "preact";
import { useEffect, useRef } from "preact/hooks";
import { usePage } from "../../navigation/page_stack.tsx";
import { find } from "../../services/registry.ts";
import { leadFocusInto, PageScaffold } from "../../ui_kit/index.ts";
import { PopularSearches, SearchBar } from "./search_bar.tsx";

interface SearchScaffoldProps {
  readonly search: { search(text: string): Promise<void>; clear(): void };
  readonly placeholder: string;
  /** Whose popular searches are offered before the first search; null for all sites. */
  readonly siteId: string | null;
  /** Above the popular searches. */
  readonly offer?: ComponentChildren;
  /** The outcome scrolls by itself. */
  readonly hasOwnScrolling?: boolean;
  /** What was found; null while nothing is searched for. */
  readonly children: ComponentChildren | null;
}

/** What the page is opened with after a reload. */
interface SearchArguments {
  readonly searched: string;
}

/** A page with a search field, which takes the focus. Without a text nothing is searched for. */
export function SearchScaffold(props: SearchScaffoldProps) {
  const { search, placeholder, siteId, offer, hasOwnScrolling, children } = props;
  const text = useSignal("");
  const searches = useSignal(0);
  const outcome = useRef<HTMLDivElement>(null);
  useEffect(() => () => search.clear(), [search]);
  useEffect(() => {
    if (!text.value) search.clear();
  }, [text.value, search]);
  useEffect(() => (outcome.current ? leadFocusInto(outcome.current) : undefined), [searches.value]);
  const page = usePage();
  // On a TV the search stands on the main page, whose arguments are not its own
  const isOwnPage = page.name.startsWith("/search");
  const start = (term: string) => {
    const kept: SearchArguments = { searched: term };
    if (isOwnPage) find("navigator").keepArguments(page.key, kept);
    text.value = term;
    void search.search(term);
    searches.value++;
  };
  useEffect(() => {
    const { searched } = (page.arguments ?? {}) as Partial<SearchArguments>;
    if (isOwnPage && searched) start(searched);
  }, []);
  return (
    <PageScaffold
      scrolls={!children || !hasOwnScrolling}
      appBar={<SearchBar text={text} placeholder={placeholder} onSearch={start} />}
    >
      {children ? (
        <div ref={outcome} style={{ display: "contents" }}>
          {children}
        </div>
      ) : (
        <>
          {offer}
          <PopularSearches siteId={siteId} onChoose={start} />
        </>
      )}
    </PageScaffold>
  );
}
