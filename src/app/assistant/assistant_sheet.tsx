/*
 * Lists the help topics under a search field and narrows them while the user types. The question
 * is kept in a signal, so each input renders the page again and findTopics ranks the topics anew.
 * The best match starts unfolded, and a question without any match shows an empty state instead.
 */
import { useSignal } from "@preact/signals";
import { EmptyState, ExpandingSection, HelpIcon, pick, SearchIcon, TextField } from "../../ui_kit/index.ts";
import { NarrowPage } from "../narrow_page.tsx";
import { type HelpTopic, helpTopics } from "../tour/help_topics.ts";
import { findTopics } from "./find_topics.ts";
import { HelpAction } from "./help_action.tsx";
import "./assistant_sheet.css";

/** Answers questions about the application. */
export function AssistantSheet() {
  const question = useSignal("");
  const found = findTopics(helpTopics, question.value);
  // Without a word of at least three letters findTopics returns all topics, so only a shorter list
  // counts as an answer. While "ho" is typed, nothing unfolds.
  const isAsked = found.length < helpTopics.length;
  return (
    <NarrowPage title={pick("Preguntas sobre la app", "Questions about the app")}>
      <div class="assistant-sheet">
        <TextField
          kind="search"
          label={pick("¿Qué quieres saber?", "What would you like to know?")}
          value={question.value}
          onInput={(text) => {
            question.value = text;
          }}
          viewKey="question"
          leading={<SearchIcon size={20} aria-hidden="true" />}
        />
        {found.length === 0 && (
          <EmptyState
            icon={HelpIcon}
            title={pick("No hay respuesta para eso", "There is no answer to that")}
            text={pick("Prueba con otras palabras.", "Try other words.")}
          />
        )}
        {found.map((topic, index) => {
          const isAnswer = isAsked && index === 0;
          // The key contains isAnswer, so a topic that becomes the best match, or stops being it,
          // is mounted anew and takes startsOpen afresh. The other topics keep their state between
          // inputs.
          return <Topic key={`${topic.id} ${isAnswer}`} topic={topic} isOpen={isAnswer} />;
        })}
      </div>
    </NarrowPage>
  );
}

function Topic({ topic, isOpen }: { readonly topic: HelpTopic; readonly isOpen: boolean }) {
  const { icon: IconView, title, answer, action } = topic;
  return (
    <ExpandingSection
      startsOpen={isOpen}
      title={
        <span class="assistant-sheet__title">
          <IconView size={20} aria-hidden="true" />
          {title()}
        </span>
      }
    >
      <div class="assistant-sheet__answer">
        <p>{answer()}</p>
        {action && <HelpAction name={action} />}
      </div>
    </ExpandingSection>
  );
}
