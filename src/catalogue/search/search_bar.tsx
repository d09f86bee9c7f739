/*
 * Provides the search field in the top bar and the list of popular terms for the search pages. The
 * field's text lives in a signal that the caller passes in, so it can also be changed from outside
 * the field. The popular terms are fetched by their own component whenever the site changes, and
 * choosing one is left to the caller.
 */
import { type Signal, useSignal } from "@preact/signals";
import { useEffect } from "preact/hooks";
import { find } from "../../services/registry.ts";
import { CloseIcon, PageAppBar, PillButton, pick, SearchIcon, TextField, useFocusNode } from "../../ui_kit/index.ts";
import "./search_bar.css";

interface SearchBarProps {
  readonly text: Signal<string>;
  readonly placeholder: string;
  /**
   * Called on submit; typing only changes the text signal.
   */
  readonly onSearch: (text: string) => void;
}

/** The top bar of the search pages. */
export function SearchBar({ text, placeholder, onSearch }: SearchBarProps) {
  const field = useFocusNode();
  // Done in an effect because the field must be on the page before it can take the focus.
  useEffect(() => field.requestFocus(), [field]);
  // The clear button disappears along with the text, so the focus has to go back to the field.
  const clear = () => {
    text.value = "";
    field.requestFocus();
  };
  return (
    <PageAppBar
      title={
        <div class="search-bar">
          <TextField
            kind="search"
            label={pick("Buscar", "Search")}
            placeholder={placeholder}
            value={text.value}
            onInput={(value) => {
              text.value = value;
            }}
            onSubmit={onSearch}
            focusNode={field}
            viewKey="search"
            leading={<SearchIcon size={20} aria-hidden="true" />}
            trailing={
              text.value && (
                <PillButton small look="plain" icon={CloseIcon} name={pick("Borrar", "Clear")} onTap={clear} />
              )
            }
          />
        </div>
      }
    />
  );
}

interface PopularSearchesProps {
  /** Null for all sites. */
  readonly siteId: string | null;
  readonly onChoose: (text: string) => void;
}

const answerTimeoutMs = 10_000;

/** What others look for; nothing while that isn't known. */
export function PopularSearches({ siteId, onChoose }: PopularSearchesProps) {
  const terms = useSignal<readonly string[]>([]);
  useEffect(() => {
    // Kept apart from the time limit: closed is aborted only when the site changes or the
    // component goes away.
    const closed = new AbortController();
    const limited = AbortSignal.any([closed.signal, AbortSignal.timeout(answerTimeoutMs)]);
    void find("catalogueSearchService")
      .popularSearches(siteId, limited)
      .then((found) => {
        // An answer for an earlier site must not replace the terms of the present one.
        if (!closed.signal.aborted) terms.value = found;
      });
    return () => closed.abort();
  }, [siteId, terms]);
  // Leaves out the heading as well, so nothing shows before the answer or when it is empty.
  if (terms.value.length === 0) return null;
  return (
    <section class="popular-searches">
      <h2 class="popular-searches__title">{pick("Lo más buscado", "Popular searches")}</h2>
      <div class="popular-searches__terms">
        {terms.value.map((term) => (
          <PillButton key={term} small viewKey={term} label={term} onTap={() => onChoose(term)} />
        ))}
      </div>
    </section>
  );
}
