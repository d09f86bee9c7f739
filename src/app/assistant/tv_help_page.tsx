/*
 * Shows help on the TV as a column of topics beside the answer to one of them. Moving the focus is
 * enough to choose: it sets an index in a signal, and the page renders again with that topic's
 * icon, title and answer.
 */
import { useSignal } from "@preact/signals";
import { FocusTile, PageAppBar, PageScaffold, pick } from "../../ui_kit/index.ts";
import { helpTopics } from "../tour/help_topics.ts";
import "./tv_help_page.css";

/**
 * Filtered once, when the module loads. The chosen index counts within this shorter list, not
 * within helpTopics.
 */
const topics = helpTopics.filter(({ tvAnswer }) => tvAnswer !== null);

/** Topics at the left; the answer to the one with the focus at the right. */
export function TvHelpPage() {
  const chosen = useSignal(0);
  // Index 0 is read on the first render, so at least one topic has to have a tvAnswer.
  const { icon: IconView, title, tvAnswer } = topics[chosen.value]!;
  const choose = (index: number) => {
    chosen.value = index;
  };
  return (
    <PageScaffold appBar={<PageAppBar title={pick("Ayuda", "Help")} />}>
      <div class="tv-help-page">
        <div class="tv-help-page__topics" role="tablist" aria-orientation="vertical" data-focus-group="selected">
          {topics.map((topic, index) => (
            <div key={topic.id} onFocusCapture={() => choose(index)}>
              <FocusTile
                class="tv-help-page__topic"
                height={56}
                role="tab"
                viewKey={`help-${topic.id}`}
                selected={index === chosen.value}
                onTap={() => choose(index)}
              >
                <topic.icon size={22} aria-hidden="true" />
                {topic.title()}
              </FocusTile>
            </div>
          ))}
        </div>
        <div key={chosen.value} class="tv-help-page__answer" role="tabpanel" aria-live="polite">
          <IconView size={40} strokeWidth={1.6} aria-hidden="true" />
          <h2>{title()}</h2>
          <p>{tvAnswer?.()}</p>
        </div>
      </div>
    </PageScaffold>
  );
}
